/**
 * The service worker. Opens a client's app from her device until her login ends, and tells all others that they are
 * offline. It does not depend on the page's version: each version has its own cache, which contains the page only once
 * all its files are there.
 */

/** The paths of all screens for signed-in clients, as in the table of routes. */
const ownPages = new RegExp(`^/(${[
  '', 'dashboard-cliente', 'dashboard-cliente-pasado', 'chat', 'entrenamiento', 'opciones-cliente', 'gestionar-suscripción',
  'documentos', 'planes-cliente', 'productos-cliente', 'historico-bonos-cliente', 'productos-comprados-cliente',
  'metricas', 'agregar-estadisticas', 'agregar-fotos', 'fotos-progreso', 'fotos-pantalla-completa',
  'completar-formulario-inicial', 'completar-formulario', 'editar-perfil', 'cardio', 'nutricion', 'nutricion/ver-plan',
  'sesiones-cliente', 'recetario', 'receta/[^/]+', 'registrar-actividad-fisica', 'ver-actividad-fisica/[^/]+',
  'sesiones-video', 'sesiones-video/[^/]+', 'reserva-sesiones',
].join('|')})/?$`, 'i')
/** The page that is stored for all these paths. Its settings, policy and files are the same for each of them. */
const page = '/dashboard-cliente'

const week = 7 * 86_400_000
/** Milliseconds. A dead connection must not keep anybody waiting. */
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
    else if (!/^\/(api|files)\//.test(pathname)) event.respondWith(fetchPage(request))
  } else if (/^\/(assets\/|img\/|favicon\.png$)/.test(pathname)) {
    event.respondWith(keptFile(request).then((kept) => kept ?? fetch(request)))
  } else if (pathname.startsWith('/files/Images/')) {
    event.respondWith(picture(request))
  }
})

async function open(event) {
  const kept = await newest()
  if (!kept) return fetchPage(event.request)
  event.waitUntil(renew().catch(() => {}))
  // The server may no longer support the files and the calls of such an old page.
  const isOld = Date.now() - Date.parse(kept.headers.get('date')) > week
  const present = isOld && await fetch(page, { signal: AbortSignal.timeout(patience) })
    .then(async (answer) => listIn(await answer.clone().text()) && answer, () => {})
  return present || kept
}

const fetchPage = (request) => fetch(request).catch(() =>
  new Response(offlinePage, { headers: { 'Content-Type': 'text/html; charset=utf-8' } }))

/**
 * The page for people who are offline, in the colours and shapes of the app. It checks by itself whether the server
 * answers again, since browsers do not report the end of a dead connection or of a server's restart.
 */
const offlinePage = `<!doctype html>
<html lang="es">
<meta name="viewport" content="width=device-width">
<title>Sin conexión</title>
<style>
  body { background: #f8f5f0; color: #171c21; font: 1rem/1.5 system-ui, sans-serif; margin: 30vh 1rem; text-align: center }
  h1 { font-size: 1.25rem }
  a { background: #0b5c46; border-radius: 2rem; color: #e6ff85; padding: .75rem 1.5rem; text-decoration: none }
</style>
<h1>Sin conexión</h1>
<p style="margin-bottom: 2rem">Korvana necesita internet. Se abrirá en cuanto vuelva.</p>
<a href="">Volver a intentarlo</a>
<script>
  const look = () => fetch('', { method: 'HEAD', signal: AbortSignal.timeout(20000) }).then(() => location.reload(), wait)
  const wait = () => setTimeout(look, 3000)
  wait()
</script>`

/** Returns the address of the list of files to store, which the page contains. */
const listIn = (text) => /name="device-files" content="([^"]+)"/.exec(text)?.[1]

/**
 * True if the server itself has sent the file. A filter in the network may answer in its place: with a page, a word or
 * nothing, and with status 200. Scripts are "text/javascript" or, from nginx, "application/javascript".
 */
const isFile = (answer) => /javascript|css|image|font/.test(answer?.headers.get('content-type'))

/** Returns a stored file. It is checked, since earlier versions of this worker have stored answers of filters. */
async function keptFile(file) {
  const kept = await caches.match(file, { ignoreVary: true })
  return isFile(kept) ? kept : undefined
}

/** Returns the names of the stored versions, oldest first. Not sorted by date: a device's clock may have been ahead. */
const versions = async () => (await caches.keys()).filter((name) => name.startsWith('version '))

async function newest() {
  for (const name of (await versions()).toReversed()) {
    const kept = await (await caches.open(name)).match(page)
    if (kept) return kept
  }
}

let renewing
const renew = () => (renewing ??= fetchNewer().finally(() => (renewing = undefined)))

/**
 * Stores the newest version, which the next opening shows. The one before it stays until another version comes, since
 * open pages still use its files.
 */
async function fetchNewer() {
  const answer = await fetch(page, { cache: 'no-cache' })
  if (!answer.ok) return
  const text = await answer.clone().text()
  // Deletes versions whose download was interrupted.
  for (const name of await versions()) if (!await (await caches.open(name)).match(page)) await caches.delete(name)
  const earlier = await versions()
  const latest = earlier.length && await caches.open(earlier.at(-1))
  // Stored again, with the date on which it was still the newest.
  if (latest && text === await (await latest.match(page)).text()) return latest.put(page, answer)
  const list = listIn(text)
  if (!list) return
  const cache = await caches.open(`version ${new Date().toISOString()}`)
  const files = await (await fetch(list)).json()
  await Promise.all(files.map(async (file) => {
    // A built file has another name whenever its content is different.
    const kept = file.startsWith('/assets/') && await keptFile(file)
    const fetched = kept || await fetch(file, { cache: 'no-cache' })
    if (!fetched.ok || !isFile(fetched)) throw new Error(`${file}: ${fetched.status}`)
    await cache.put(file, fetched)
  }))
  // The page comes last, because only a version with its page is complete.
  await cache.put(page, answer)
  await Promise.all(earlier.slice(0, -1).map((name) => caches.delete(name)))
  if (latest) for (const client of await clients.matchAll()) client.postMessage('newer')
}

/**
 * Returns a picture, and stores it: a file never changes under its id. A large picture also serves for lists, and
 * offline a small one is better than none.
 */
async function picture(request) {
  const large = request.url.replace(/\?small$/, '')
  const kept = await keptFile(request) ?? await keptFile(large)
  if (kept) return kept
  const answer = await fetch(request).catch(() => undefined)
  if (!answer) return await caches.match(`${large}?small`, { ignoreVary: true }) ?? Response.error()
  // Another tab may belong to a trainer, and this device must not store what he sees of his clients.
  const isForTrainer = answer.headers.get('x-reader') === 'trainer'
  // There are no versions after a sign-out. The worker then still serves the open page, but stores nothing more.
  if (answer.status === 200 && isFile(answer) && !isForTrainer && (await versions()).length) {
    await (await caches.open('pictures')).put(request, answer.clone())
  }
  return answer
}

/** Fetches pictures one by one, since the open page needs the connection more. Deletes the oldest if too many. */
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
  // Repeated, since a download that was running may have stored more.
  await renewing?.catch(() => {})
  await clear()
}
