/**
 * Opens a client's app from her device. It is registered when a client signs in and ends with her login. It knows no
 * version itself: each lies in a cache of its own, which holds the page only once all its files are there.
 */
const ownPages = new RegExp(`^/(${[
  '', 'dashboard-cliente', 'dashboard-cliente-pasado', 'chat', 'entrenamiento', 'opciones-cliente', 'cardio', 'metricas',
  'nutricion', 'nutricion/ver-plan', 'recetario', 'receta/[^/]+', 'agregar-estadisticas', 'agregar-fotos',
  'registrar-actividad-fisica', 'ver-actividad-fisica/[^/]+', 'sesiones-cliente', 'documentos', 'fotos-progreso',
  'editar-perfil', 'reserva-sesiones',
].join('|')})/?$`)
/** Any of them has the settings, the policy and the files of all. */
const page = '/dashboard-cliente'

addEventListener('install', () => skipWaiting())
addEventListener('activate', (event) => event.waitUntil(clients.claim()))

addEventListener('message', (event) => {
  if (event.data === 'keep') event.waitUntil(renew())
  if (event.data === 'forget') event.waitUntil(forget())
})

addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== location.origin) return
  if (request.mode === 'navigate') {
    if (ownPages.test(decodeURI(pathname))) event.respondWith(open(event))
  } else if (pathname.startsWith('/assets/')) {
    event.respondWith(caches.match(request, { ignoreVary: true }).then((kept) => kept ?? fetch(request)))
  } else if (/^\/(img|files\/Images)\//.test(pathname)) {
    event.respondWith(picture(request))
  }
})

async function open(event) {
  const kept = await newest()
  if (!kept) return fetch(event.request)
  event.waitUntil(renew().catch(() => {}))
  return kept
}

const versions = async () => (await caches.keys()).filter((name) => name.startsWith('version ')).sort()

async function newest() {
  for (const name of (await versions()).toReversed()) {
    const kept = await (await caches.open(name)).match(page)
    if (kept) return kept
  }
}

let renewing
const renew = () => (renewing ??= fetchNewer().finally(() => (renewing = undefined)))

/** The next opening shows it. Open pages go on with their own files, so the one before stays until the next. */
async function fetchNewer() {
  const answer = await fetch(page, { cache: 'no-cache' })
  if (!answer.ok) return
  const text = await answer.clone().text()
  if (text === await (await newest())?.text()) return
  const list = /name="device-files" content="([^"]+)"/.exec(text)?.[1]
  if (!list) return
  // One that broke off.
  for (const name of await versions()) if (!await (await caches.open(name)).match(page)) await caches.delete(name)
  const earlier = await versions()
  const cache = await caches.open(`version ${new Date().toISOString()}`)
  const files = await (await fetch(list)).json()
  await Promise.all(files.map(async (file) => {
    const kept = await caches.match(file, { ignoreVary: true })
    const fetched = kept ?? await fetch(file)
    if (!fetched.ok) throw new Error(`${file}: ${fetched.status}`)
    await cache.put(file, fetched)
  }))
  // Last: a version without its page is none.
  await cache.put(page, answer)
  await Promise.all(earlier.slice(0, -1).map((name) => caches.delete(name)))
}

/** Kept once they have been seen: files never change under their id. */
async function picture(request) {
  const pictures = await caches.open('pictures')
  const kept = await pictures.match(request, { ignoreVary: true })
  if (kept) return kept
  const answer = await fetch(request)
  if (answer.status === 200) await pictures.put(request, answer.clone())
  return answer
}

async function forget() {
  await Promise.all((await caches.keys()).map((name) => caches.delete(name)))
  await registration.unregister()
}
