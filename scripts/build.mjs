// Builds the server into build/server and the page into build/page, unless they are up to date.
import { appendFile, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, gzip } from 'node:zlib'
import { bundle, serverEntries } from './bundle.mjs'
import { install, isBuilt, root, sourcesKey } from './prepare.mjs'
import { filesOf, putInPlace } from './putInPlace.mjs'

await install()
if (isBuilt()) process.exit()
console.log('Construyendo Korvana…')

const { build: buildPage } = await import('vite')
// Otherwise a build that a test starts would keep the test's `NODE_ENV`, and contain the framework's own checks.
process.env.NODE_ENV = 'production'

/** The licences of the style sheets and their fonts. The bundler lists only those of scripts. */
const licensesOfStyles = [
  '@fontsource-variable/figtree/LICENSE', '@fortawesome/fontawesome-free/LICENSE.txt', 'bootstrap/LICENSE',
]

const target = join(root, 'build')
const fresh = join(target, `new-${process.pid}`)
const key = sourcesKey()
try {
  await Promise.all([bundle(serverEntries, join(fresh, 'server')), page().then(compress)])
  await putInPlace(fresh, target)
  await writeFile(join(target, 'sources'), key)
} catch (error) {
  console.error(error.message)
  process.exitCode = 1
} finally {
  await rm(fresh, { recursive: true, force: true })
}

async function page() {
  await buildPage({ root, logLevel: 'warn', build: { outDir: join(fresh, 'page') } })
  for (const file of licensesOfStyles) {
    const text = await readFile(join(root, 'node_modules', file), 'utf8')
    await appendFile(join(fresh, 'page/licenses.txt'), `\n## ${dirname(file)}\n\n${text}`)
  }
}

/** Compresses all texts in advance with Brotli and gzip, since every browser requests one of the two. */
async function compress() {
  const least = 1024
  await Promise.all((await filesOf(join(fresh, 'page'))).map(async (file) => {
    if (!/\.(js|css|html|svg|json|txt|webmanifest)$/.test(file)) return
    const content = await readFile(file)
    if (content.length < least) return
    await Promise.all([
      promisify(brotliCompress)(content).then((packed) => writeFile(`${file}.br`, packed)),
      promisify(gzip)(content, { level: 9 }).then((packed) => writeFile(`${file}.gz`, packed)),
    ])
  }))
}
