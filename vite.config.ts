import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { usedIcons } from './imports/styles/usedIcons.ts'

/**
 * What several screens share travels in a few files, since each costs a phone a way to the server and back. Everybody
 * loads the first of them at once: a big library that few screens need is better imported by them.
 */
const shared = [
  { name: 'start', test: /client\/(platform|modules|activeroute)|imports\/(startup|scripts)|collections\/|both\/|personalStyle|Intercom/ },
  { name: 'account', test: /korvanaViews\/exposed\/account\/|AccountForm|PasswordField/ },
  { name: 'bars', test: /templates\/common\// },
  // But for those that a client's first visit does not need.
  { name: 'widgets', test: /korvanaViews\/common\/(?!grid|tasks|library|reorder|vouchers)/ },
]

export default defineConfig({
  plugins: [vue(), usedIcons()],
  resolve: { alias: { '@': fileURLToPath(new URL('.', import.meta.url)).replace(/\/$/, '') } },
  // The framework's style sheets still need what newer Sass warns of.
  css: {
    preprocessorOptions: {
      scss: { quietDeps: true, silenceDeprecations: ['import', 'global-builtin', 'color-functions', 'if-function'] },
    },
  },
  build: {
    outDir: 'build/page',
    emptyOutDir: true,
    chunkSizeWarningLimit: 400,
    rolldownOptions: {
      checks: { pluginTimings: false },
      output: { codeSplitting: { minShareCount: 2, groups: shared } },
    },
  },
})
