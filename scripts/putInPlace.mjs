import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'

const week = 7 * 24 * 3600_000

/**
 * Puts the files of a new build into `target`. Pages that were opened before an update still load their parts, and the
 * server gives them out until it is restarted, so what is no longer built stays for a week from now.
 */
export async function putInPlace(fresh, target) {
  const built = (await filesOf(fresh)).map((file) => relative(fresh, file))
  await dateReplaced(target, new Set(built))
  // File by file, the page itself last: a server that is running, or another build, never meets half a file.
  const isPage = (file) => Number(file.endsWith('index.html'))
  for (const file of built.sort((one, other) => isPage(one) - isPage(other))) {
    const place = join(target, file)
    await mkdir(dirname(place), { recursive: true })
    await rename(join(fresh, file), place)
  }
  await writeFile(listIn(target), JSON.stringify(built))
  await removeOld(target)
}

/** What the latest build has made. */
const listIn = (target) => join(target, 'files.json')

/** A file's date is that of its build, which may be months ago. */
async function dateReplaced(target, built) {
  const all = () => filesOf(target).then((files) => files.map((file) => relative(target, file)))
  const former = await readFile(listIn(target), 'utf8').then(JSON.parse).catch(all)
  const now = new Date()
  // One that somebody has removed needs no date.
  for (const file of former) if (!built.has(file)) await utimes(join(target, file), now, now).catch(() => {})
}

async function removeOld(target) {
  for (const file of await filesOf(target)) {
    const stats = await stat(file).catch(() => undefined)
    if (stats && Date.now() - stats.mtimeMs > week) await rm(file, { force: true })
  }
}

export async function filesOf(folder) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath ?? entry.path, entry.name))
}
