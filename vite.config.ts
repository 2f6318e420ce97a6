import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { usedClasses } from './imports/styles/usedClasses.ts'
import { usedIcons } from './imports/styles/usedIcons.ts'
import { deviceFiles } from './scripts/deviceFiles.ts'
import { pageFiles } from './scripts/pageFiles.ts'

export default defineConfig({
  // Leaves out the options API, since all components use the composition API, even those of libraries.
  plugins: [vue({ features: { optionsAPI: false } }), usedClasses(), usedIcons(), deviceFiles()],
  resolve: { alias: { '@': fileURLToPath(new URL('.', import.meta.url)).replace(/\/$/, '') } },
  // The style sheets of the CSS framework still need features of which newer Sass warns.
  css: {
    preprocessorOptions: {
      scss: { quietDeps: true, silenceDeprecations: ['import', 'global-builtin', 'color-functions', 'if-function'] },
    },
  },
  build: {
    // The oldest browsers that the page supports. They know the JavaScript of `lib` in tsconfig.json.
    target: ['ios16.4', 'safari16.4', 'chrome111', 'edge111', 'firefox121'],
    outDir: 'build/page',
    emptyOutDir: true,
    chunkSizeWarningLimit: 400,
    // Read by `server/platform/screenLinks.ts`.
    manifest: true,
    license: { fileName: 'licenses.txt' },
    rolldownOptions: {
      checks: { pluginTimings: false },
      output: { codeSplitting: { groups: pageFiles } },
    },
  },
})
