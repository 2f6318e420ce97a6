import type { Plugin, Rolldown } from 'vite'
import { routeTable } from '../imports/startup/client/routes.ts'

const { clients, loggedIn: { Chat, dashboardClient, dashboardClientPast } } = routeTable
const screens = [...Object.values(clients), Chat, dashboardClient, dashboardClientPast]
  .flatMap(([, { layout, content, bodyContent }]) => [layout, content, ...(bodyContent ? [bodyContent] : [])])

/** The ends of the paths of the modules whose files a client's device stores, besides those of the first load. */
const kept = [
  ...new Set(screens.map((screen) => `/${screen}.vue`)),
  '/client/prefetch.ts', '/client/platform/connection/mutations.ts', '/LineChart.vue',
]

/**
 * Lists the files with which a client's app works offline. The page refers to the list by a name that contains its
 * hash, so a stored page and its list always belong to the same version.
 */
export const deviceFiles = (): Plugin => ({
  name: 'device-files',
  apply: 'build',
  enforce: 'post',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const page = bundle['index.html']
      if (page?.type !== 'asset') return
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const wanted = new Set(chunks.filter(({ isEntry }) => isEntry))
      for (const path of kept) {
        const found = chunks.filter(({ moduleIds }) => moduleIds.some((id) => id.endsWith(path)))
        if (!found.length) this.error(`No module is called ${path} any more: name the one that clients need offline`)
        found.forEach((chunk) => wanted.add(chunk))
      }
      const files = new Set(['favicon.png'])
      const add = (name: string) => {
        const chunk = bundle[name]
        if (files.has(name) || !chunk) return
        files.add(name)
        if (chunk.type !== 'chunk') return
        chunk.imports.forEach(add)
        const { importedCss, importedAssets } = (chunk as WithMetadata).viteMetadata ?? {}
        for (const asset of [...(importedCss ?? []), ...(importedAssets ?? [])]) files.add(asset)
      }
      wanted.forEach(({ fileName }) => add(fileName))
      // The style sheet of the icons is imported alone, so no chunk refers to it any more.
      for (const name in bundle) if (/^assets\/icons-.+\.css$/.test(name)) files.add(name)
      // The files that the style sheets refer to.
      for (const name of [...files]) {
        const sheet = bundle[name]
        if (sheet?.type !== 'asset' || !name.endsWith('.css')) continue
        for (const [, asset] of String(sheet.source).matchAll(/url\(\/((?:assets|img)\/[^)]+)\)/g)) files.add(asset!)
      }
      // The pictures from `public` that the screens refer to. They are not part of the build.
      for (const chunk of chunks.filter(({ fileName }) => files.has(fileName))) {
        for (const [, picture] of chunk.code.matchAll(/["'`]\/(img\/[\w/.-]+\.\w+)/g)) files.add(picture!)
      }
      const reference = this.emitFile({
        type: 'asset', name: 'device.json', source: JSON.stringify([...files].toSorted().map((name) => `/${name}`)),
      })
      const named = `<meta name="device-files" content="/${this.getFileName(reference)}">`
      page.source = String(page.source).replace('</head>', `${named}</head>`)
    },
  },
})

type WithMetadata = Rolldown.OutputChunk & {
  viteMetadata?: { importedCss?: Set<string>; importedAssets?: Set<string> }
}
