// Bundles TypeScript sources into programs for Node.js.
import { root } from './prepare.mjs'

export const serverEntries = ['server/main.ts', 'server/demo.ts', 'server/forget.ts', 'server/move.ts']

/** The program of the database's thread. It has to be in the same folder as the file that starts it. */
const thread = 'server/platform/database/engines/pglite.js'

/** Writes a file for each entry into `outDir`, and with `watch` again after every change. */
export async function bundle(entries, outDir, { watch = false } = {}) {
  const { build } = await import('vite')
  return build({
    root,
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    resolve: { alias: { '@': root.replace(/[\\/]$/, '') } },
    build: {
      ssr: true,
      outDir,
      emptyOutDir: false,
      target: 'node20',
      sourcemap: true,
      watch: watch ? {} : null,
      // All files in one folder, since each finds the page and the pictures by a relative path.
      rolldownOptions: {
        input: [...entries, thread],
        output: { chunkFileNames: '[name]-[hash].js' },
        checks: { pluginTimings: false },
      },
    },
  })
}
