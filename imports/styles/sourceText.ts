import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

const sources = ['client', 'imports', 'collections', 'both']
const classic = join('imports', 'templates', 'classic')

/** Returns the page's source code as one text. The build leaves out styles and icons that are not named in it. */
export async function sourceText(): Promise<string> {
  const names = await Promise.all(sources.map(async (folder) =>
    (await readdir(folder, { recursive: true })).map((file) => join(folder, file))))
  const files = names.flat().filter((file) => /\.(vue|ts)$/.test(file))
  const usual = await textOf(files.filter((file) => !file.startsWith(classic)))
  // The classic layout is left out until a route uses it.
  return /from '.*\/classic\//.test(usual) ? textOf(files) : usual
}

const textOf = async (files: string[]) => (await Promise.all(files.map((file) => readFile(file, 'utf8')))).join('\n')
