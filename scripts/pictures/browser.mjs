// Pictures are taken by the Chromium that the tests use.
import { bundle } from '../bundle.mjs'

export async function launchBrowser() {
  await bundle(['test/programs.ts'], 'build/pictures')
  const { findChromium } = await import('../../build/pictures/programs.js')
  const { chromium } = await import('playwright-core')
  return chromium.launch({ executablePath: findChromium() })
}
