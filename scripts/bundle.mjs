// Makes programs that Node.js runs out of TypeScript sources.
import { root } from './prepare.mjs'

export const serverEntries = ['server/main.ts', 'server/demo.ts', 'server/forget.ts', 'server/move.ts']

/** The program of a thread, which lies beside whatever starts it. */
const thread = 'server/platform/database/engines/pglite.js'

/** Each entry becomes a file of its name in `outDir`. With `watch` it is done anew at every change. */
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
      // All in one folder, from where each finds the page and the pictures.
      rolldownOptions: {
        input: [...entries, thread],
        output: { chunkFileNames: '[name]-[hash].js' },
        checks: { pluginTimings: false },
      },
    },
  })
}
