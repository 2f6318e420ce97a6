import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { build, type Plugin } from 'vite'
import config from '@/vite.config'

/** The page with routes in the classic layout. Its screens are a line each, which keeps the build short. */
const classicPage: Plugin = {
  name: 'classic-page',
  enforce: 'pre',
  load: (id) => (/korvanaViews\/(exposed|loggedIn)\/.*\.vue$/.test(id) ? '<template><p>Pantalla</p></template>' : null),
  transform: (code, id) =>
    (id.endsWith('client/main/main.ts') ? code.replace(/^import App .*$/m, `$&\nimport '${routes}'`) : null),
}

const routes = '@/test/browser/platform/classic/page'

/** Gives the folder that it was built into. */
export async function buildClassicPage(): Promise<string> {
  const outDir = await mkdtemp(join(tmpdir(), 'korvana-classic-'))
  await build({ ...config, configFile: false, logLevel: 'error', plugins: [classicPage, vue()], build: { outDir } })
  return outDir
}
