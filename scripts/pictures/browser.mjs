// Pictures are taken by the Chromium that the tests use.
import { bundle } from '../bundle.mjs'

export async function launchBrowser() {
  await bundle(['test/programs.ts'], 'build/pictures')
  const { findChromium } = await import('../../build/pictures/programs.js')
  const { chromium } = await import('playwright-core')
  // Photographs are computed, also where there is no graphics card.
  const args = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist']
  return chromium.launch({ executablePath: findChromium(), args })
}
