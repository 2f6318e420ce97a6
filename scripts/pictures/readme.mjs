// Takes the README's pictures from the demonstration: npm run pictures
// The machine needs a typeface with emoji (on Debian, fonts-noto-color-emoji).
import { spawn } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { createInterface } from 'node:readline'
import { build, fail, install, root } from '../prepare.mjs'
import { launchBrowser } from './browser.mjs'

const password = 'entrenar'
const laura = { email: 'laura@vidal.example', kind: 'desk', width: 1280, height: 800 }
const marta = { email: 'marta@cliente.example', kind: 'phone', width: 390, height: 800 }
const visitor = { ...marta, email: undefined }

const press = (name) => (page) => page.getByRole('button', { name }).first().click()
const follow = (name) => (page) => page.getByRole('link', { name }).first().click()
const openWorkout = (page) => page.locator('.entry:has(.fa-play) button').first().click()

async function logSets(page) {
  await page.getByRole('button', { name: 'Completado' }).click()
  await page.getByRole('button', { name: 'Completado: ' }).waitFor()
  await page.getByRole('button', { name: 'Insertar pesos' }).click()
  const fields = page.locator('.sets input:visible')
  for (const [index, text] of ['10', '16', '10', '18', '9', '18'].entries()) await fields.nth(index).fill(text)
  await fields.nth(5).blur()
  await page.getByText('Parte principal').evaluate((title) => scrollBy(0, title.getBoundingClientRect().top - 84))
}

/** The screens of each picture, from left to right: the person, the first path, and the steps from there. */
const pictures = {
  planning: [[laura, '/clientes', follow('Marta Ruiz')], [marta, '/dashboard-cliente']],
  client: [
    [marta, '/dashboard-cliente', openWorkout, press('Entrenar ya'), logSets],
    [marta, '/nutricion', press('Día de entrenamiento')],
    [marta, '/metricas'],
    [marta, '/chat'],
  ],
  studio: [[visitor, '/vidal/landing'], [laura, '/clientes']],
}

const frames = `
  body { margin: 0 }
  main {
    background: linear-gradient(135deg, #e3f4ec, #f4fbdc); border-radius: 32px; box-sizing: border-box;
    display: flex; height: 100vh; justify-content: space-evenly; align-items: center;
  }
  img { box-shadow: 0 16px 40px #0b5c4633; height: 800px }
  .desk { border-radius: 16px; outline: 1px solid #0b5c4626 }
  .phone { border: 10px solid #171c21; border-radius: 40px }`
const canvas = { viewport: { width: 1860, height: 920 } }

process.chdir(root)
await install()
await build()
const browser = await launchBrowser()
const address = await startDemo()
await mkdir('docs', { recursive: true })
for (const [name, screens] of Object.entries(pictures)) {
  const bytes = await compose(await Promise.all(screens.map(photograph)))
  await writeFile(`docs/${name}.webp`, bytes)
  console.log(`docs/${name}.webp  ${(bytes.length / 1024).toFixed(1)} kB`)
}
await browser.close()
process.exit()

/** Starts the demonstration, which ends with this process, and returns its address once its studio is complete. */
async function startDemo() {
  const env = { PORT: '0', DEMO_PASSWORD: password, TZ: 'Europe/Madrid' }
  const demo = spawn(process.execPath, ['build/server/demo.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  process.once('exit', () => demo.kill())
  for await (const line of createInterface(demo.stdout)) {
    if (line.startsWith('Korvana: ')) return line.split(' ')[1]
  }
  fail('The demonstration has not started.')
}

async function photograph([{ email, kind, width, height }, path, ...steps]) {
  const page = await browser.newPage({
    baseURL: address, viewport: { width, height }, deviceScaleFactor: 2, hasTouch: kind === 'phone',
    locale: 'es-ES', timezoneId: 'Europe/Madrid', reducedMotion: 'reduce',
  })
  // The demonstration's videos do not exist, so nothing is loaded from other hosts.
  await page.route((url) => url.origin !== address, (route) => route.abort())
  if (email) await signIn(page, email)
  await page.goto(path)
  for (const step of steps) await step(page)
  await page.mouse.move(0, 0)
  const shot = await atRest(page)
  await page.close()
  return `<img class="${kind}" src="data:image/png;base64,${shot.toString('base64')}">`
}

async function signIn(page, email) {
  await page.goto('/login')
  await page.getByLabel('Nombre de usuario o email').fill(email)
  await page.getByLabel('Contraseña', { exact: true }).fill(password)
  await press('Iniciar Sesión')(page)
  await page.waitForURL((url) => url.pathname !== '/login')
}

/** Takes screenshots until one is the same as a second before: records and photos still arrive, and charts grow. */
async function atRest(page, before) {
  await page.waitForTimeout(1000)
  const shot = await page.screenshot()
  return before?.equals(shot) ? shot : atRest(page, shot)
}

async function compose(screens) {
  const page = await browser.newPage(canvas)
  await page.setContent(`<style>${frames}</style><main>${screens.join('')}</main>`)
  const shot = await page.screenshot({ omitBackground: true })
  const webp = await page.evaluate(async (png) => {
    const image = Object.assign(new Image(), { src: `data:image/png;base64,${png}` })
    await image.decode()
    const sheet = Object.assign(document.createElement('canvas'), { width: image.width, height: image.height })
    sheet.getContext('2d').drawImage(image, 0, 0)
    return sheet.toDataURL('image/webp', 0.86)
  }, shot.toString('base64'))
  await page.close()
  return Buffer.from(webp.split(',')[1], 'base64')
}
