/**
 * Opens a client's app from her device. It is registered when a client signs in and ends with her login. It knows no
 * version itself: each lies in a cache of its own, which holds the page only once all its files are there.
 */

/** The screens of somebody who is signed in as a client, as the table of routes has them. */
const ownPages = new RegExp(`^/(${[
  '', 'dashboard-cliente', 'dashboard-cliente-pasado', 'chat', 'entrenamiento', 'opciones-cliente', 'gestionar-suscripción',
  'documentos', 'planes-cliente', 'productos-cliente', 'historico-bonos-cliente', 'productos-comprados-cliente',
  'metricas', 'agregar-estadisticas', 'agregar-fotos', 'fotos-progreso', 'fotos-pantalla-completa',
  'completar-formulario-inicial', 'completar-formulario', 'editar-perfil', 'cardio', 'nutricion', 'nutricion/ver-plan',
  'sesiones-cliente', 'recetario', 'receta/[^/]+', 'registrar-actividad-fisica', 'ver-actividad-fisica/[^/]+',
  'sesiones-video', 'sesiones-video/[^/]+', 'reserva-sesiones',
].join('|')})/?$`, 'i')
/** Any of them has the settings, the policy and the files of all. */
const page = '/dashboard-cliente'

const week = 7 * 86_400_000
/** A dead connection must not keep anybody waiting. */
const patience = 4000
const mostPictures = 300

addEventListener('install', () => skipWaiting())
addEventListener('activate', (event) => event.waitUntil(clients.claim()))

addEventListener('message', (event) => {
  if (event.data === 'keep') event.waitUntil(renew())
  if (event.data === 'forget') event.waitUntil(forget())
  if (event.data.pictures) event.waitUntil(fetchPictures(event.data.pictures))
})

addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== location.origin) return
  if (request.mode === 'navigate') {
    if (ownPages.test(decodeURI(pathname))) event.respondWith(open(event))
  } else if (/^\/(assets\/|img\/|favicon\.png$)/.test(pathname)) {
    event.respondWith(keptFile(request).then((kept) => kept ?? fetch(request)))
  } else if (pathname.startsWith('/files/Images/')) {
    event.respondWith(picture(request))
  }
})

async function open(event) {
  const kept = await newest()
  if (!kept) return fetch(event.request)
  event.waitUntil(renew().catch(() => {}))
  // The server may have forgotten the files and the calls of a page so old.
  const isOld = Date.now() - Date.parse(kept.headers.get('date')) > week
  const present = isOld && await fetch(page, { signal: AbortSignal.timeout(patience) }).catch(() => undefined)
  return present?.ok ? present : kept
}

/** A filter on the line may answer with a page of its own, which would stay in the place of a script. */
const isPage = (answer) => !!answer?.headers.get('content-type')?.startsWith('text/html')

/** Workers before this one have kept such pages. */
async function keptFile(file) {
  const kept = await caches.match(file, { ignoreVary: true })
  return isPage(kept) ? undefined : kept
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
  // One that broke off.
  for (const name of await versions()) if (!await (await caches.open(name)).match(page)) await caches.delete(name)
  const earlier = await versions()
  const latest = earlier.length && await caches.open(earlier.at(-1))
  // With the date on which it was still the newest.
  if (latest && text === await (await latest.match(page)).text()) return latest.put(page, answer)
  const list = /name="device-files" content="([^"]+)"/.exec(text)?.[1]
  if (!list) return
  const cache = await caches.open(`version ${new Date().toISOString()}`)
  const files = await (await fetch(list)).json()
  await Promise.all(files.map(async (file) => {
    // What is built has another name whenever it is different.
    const kept = file.startsWith('/assets/') && await keptFile(file)
    const fetched = kept || await fetch(file, { cache: 'no-cache' })
    if (!fetched.ok || isPage(fetched)) throw new Error(`${file}: ${fetched.status}`)
    await cache.put(file, fetched)
  }))
  // Last: a version without its page is none.
  await cache.put(page, answer)
  await Promise.all(earlier.slice(0, -1).map((name) => caches.delete(name)))
  if (latest) for (const client of await clients.matchAll()) client.postMessage('newer')
}

/**
 * Kept once they have been seen: files never change under their id. A large one also serves lists, and offline a small
 * one is better than none.
 */
async function picture(request) {
  const large = request.url.replace(/\?small$/, '')
  const kept = await caches.match(request, { ignoreVary: true }) ?? await caches.match(large, { ignoreVary: true })
  if (kept) return kept
  const answer = await fetch(request).catch(() => undefined)
  if (!answer) return await caches.match(`${large}?small`, { ignoreVary: true }) ?? Response.error()
  // Another tab may be a trainer's: what he sees of his clients is not for this device.
  const isForTrainer = answer.headers.get('x-reader') === 'trainer'
  // After a sign-out this worker serves the open page to its end, and keeps nothing more.
  if (answer.status === 200 && !isForTrainer && (await versions()).length) {
    await (await caches.open('pictures')).put(request, answer.clone())
  }
  return answer
}

/** One after the other, since whoever is using the page needs the connection more. The oldest make room. */
async function fetchPictures(addresses) {
  await renewing
  for (const address of addresses) await picture(new Request(address))
  if (!(await versions()).length) return
  const pictures = await caches.open('pictures')
  const kept = await pictures.keys()
  for (const request of kept.slice(0, -mostPictures)) await pictures.delete(request)
}

async function forget() {
  const clear = async () => Promise.all((await caches.keys()).map((name) => caches.delete(name)))
  await clear()
  await registration.unregister()
  // And what was being fetched meanwhile.
  await renewing?.catch(() => {})
  await clear()
}
