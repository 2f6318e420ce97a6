import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { build, type Plugin } from 'vite'
import config from '@/vite.config'

/** Adds routes in the classic layout to the page. Replaces each screen by one line, which keeps the build short. */
const classicPage: Plugin = {
  name: 'classic-page',
  enforce: 'pre',
  load: (id) => (/korvanaViews\/(exposed|loggedIn)\/.*\.vue$/.test(id) ? '<template><p>Pantalla</p></template>' : null),
  transform: (code, id) =>
    (id.endsWith('client/main/main.ts') ? code.replace(/^import App .*$/m, `$&\nimport '${routes}'`) : null),
}

const routes = '@/test/browser/platform/classic/page'

/** Builds the page with these routes, and returns its folder. */
export async function buildClassicPage(): Promise<string> {
  const outDir = await mkdtemp(join(tmpdir(), 'korvana-classic-'))
  await build({ ...config, configFile: false, logLevel: 'error', plugins: [classicPage, vue()], build: { outDir } })
  return outDir
}
