import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Manifest } from 'vite'
import { routeTable } from '@/imports/startup/client/routes'

/** Returns the pattern of a route's addresses. Like the page's router, it allows capitals and a slash at the end. */
export const patternOf = (path: string) =>
  new RegExp(`^${path.replace(/\/$/, '').replace(/:\w+/g, '[^/]+')}/?$`, 'i')

/**
 * Returns a function that returns preload links to the files of the screen at a path. Without them, a browser would
 * request these files only after the start script has run. Only the screens of visitors have links, since signed-in
 * people have the files already.
 */
export function screenLinks(folder: string): (path: string) => string {
  const list = join(folder, '.vite/manifest.json')
  // A page that an earlier version has built has no manifest, and works without links.
  const manifest = existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) as Manifest : {}

  function linksTo(templates: string[]): string {
    const sources = new Set(Object.keys(manifest).filter((source) => templates.includes(basename(source, '.vue'))))
    // The loop also visits the sources that it adds.
    for (const source of sources) manifest[source]!.imports?.forEach((each) => sources.add(each))
    // The page already contains the links to its own files.
    sources.delete('index.html')
    return [...sources].map((source) => manifest[source]!).flatMap(({ file, css = [] }) => [
      `<link rel="modulepreload" crossorigin href="/${file}">`,
      // Only a preload, so that the sheets are applied in the same order as after a step from another screen.
      ...css.map((sheet) => `<link rel="preload" as="style" crossorigin href="/${sheet}">`),
    ]).join('')
  }

  const screens = [...Object.values(routeTable.exposed), ...Object.values(routeTable.accounts)]
    .filter(([path]) => !path.includes('*'))
    .map(([path, { layout, content }]) => ({ at: patternOf(encodeURI(path)), links: linksTo([layout, content]) }))
  return (path) => screens.find(({ at }) => at.test(path))?.links ?? ''
}
