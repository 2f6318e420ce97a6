import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { usedClasses } from './imports/styles/usedClasses.ts'
import { usedIcons } from './imports/styles/usedIcons.ts'
import { deviceFiles } from './scripts/deviceFiles.ts'
import { pageFiles } from './scripts/pageFiles.ts'

export default defineConfig({
  // All components are written with the composition API, those of the libraries too.
  plugins: [vue({ features: { optionsAPI: false } }), usedClasses(), usedIcons(), deviceFiles()],
  resolve: { alias: { '@': fileURLToPath(new URL('.', import.meta.url)).replace(/\/$/, '') } },
  // The framework's style sheets still need what newer Sass warns of.
  css: {
    preprocessorOptions: {
      scss: { quietDeps: true, silenceDeprecations: ['import', 'global-builtin', 'color-functions', 'if-function'] },
    },
  },
  build: {
    // The oldest browsers that the page is made for. They know the JavaScript of `lib` in tsconfig.json.
    target: ['ios16.4', 'safari16.4', 'chrome111', 'edge111', 'firefox121'],
    outDir: 'build/page',
    emptyOutDir: true,
    chunkSizeWarningLimit: 400,
    license: { fileName: 'licenses.txt' },
    rolldownOptions: {
      checks: { pluginTimings: false },
      output: { codeSplitting: { groups: pageFiles } },
    },
  },
})
