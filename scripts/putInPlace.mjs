import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'

const week = 7 * 24 * 3600_000

/**
 * Moves the files of a new build into `target`. Files that are no longer built stay for another week: pages that were
 * opened before the update still load them, and so do those that the server sends until it is restarted.
 */
export async function putInPlace(fresh, target) {
  const built = (await filesOf(fresh)).map((file) => relative(fresh, file))
  await dateReplaced(target, new Set(built))
  // Moves one file at a time, and the page last, so that a running server or another build never reads half a file.
  const isPage = (file) => Number(file.endsWith('index.html'))
  for (const file of built.sort((one, other) => isPage(one) - isPage(other))) {
    const place = join(target, file)
    await mkdir(dirname(place), { recursive: true })
    await rename(join(fresh, file), place)
  }
  await writeFile(listIn(target), JSON.stringify(built))
  await removeOld(target)
}

/** The file that lists what the latest build has made. */
const listIn = (target) => join(target, 'files.json')

/** Dates replaced files from now, for `removeOld`. Until then they have the date of their build, maybe months ago. */
async function dateReplaced(target, built) {
  const all = () => filesOf(target).then((files) => files.map((file) => relative(target, file)))
  const former = await readFile(listIn(target), 'utf8').then(JSON.parse).catch(all)
  const now = new Date()
  // A file that somebody has deleted needs no date.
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
