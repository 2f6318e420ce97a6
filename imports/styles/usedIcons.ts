import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import subsetFont from 'subset-font'
import type { Plugin } from 'vite'
import { sourceText } from './sourceText.ts'

const sheet = 'imports/styles/icons.scss'
const fonts = 'node_modules/@fortawesome/fontawesome-free/webfonts'

/**
 * Sends only the icons that the screens name, instead of all two thousand. The rules and glyphs of the others are left
 * out of the built style sheet, which contains the rest of the fonts itself.
 */
export function usedIcons(): Plugin {
  return {
    name: 'used-icons',
    apply: 'build',
    async transform(css, id) {
      if (!id.split('?')[0]?.endsWith(sheet)) return null

      const words = iconNames(await sourceText())
      let letters = ''
      const kept = css.replace(/([^{}]+)\{\s*--fa:\s*"([^"]+)";?\s*\}/g, (rule, selectors: string, letter: string) => {
        const names = [...selectors.matchAll(/\.(?:fa|icon)-([\w-]+)/g)].map(([, name]) => name ?? '')
        if (!names.some((name) => words.has(name))) return ''
        letters += letter.replace(/\\([\da-f]+) ?/gi, (_, code: string) => String.fromCodePoint(parseInt(code, 16)))
        return rule
      })
      return { code: await withFonts(kept, letters), map: null }
    },
  }
}

/** Returns possible names of icons: classes, and the first word in any quotes, as some are composed at run time. */
const iconNames = (sources: string) =>
  new Set([/(?<=\b(fa|icon)-)[a-z\d-]+/g, /(?<=['"`])[a-z\d-]+/g].flatMap((name) => sources.match(name) ?? []))

/** Replaces the links to the whole fonts by fonts that contain only these glyphs. */
async function withFonts(css: string, letters: string): Promise<string> {
  let result = css
  for (const [face] of css.matchAll(/@font-face\s*\{[^}]+\}/g)) {
    const file = face.includes('Brands') ? 'fa-brands-400' : face.includes('900') ? 'fa-solid-900' : 'fa-regular-400'
    const whole = await readFile(join(fonts, `${file}.woff2`))
    const font = await subsetFont(whole, letters, { targetFormat: 'woff2' })
    const address = `url(data:font/woff2;base64,${font.toString('base64')})`
    result = result.replace(face, face.replace(/url\([^)]+\)/, address))
  }
  return result
}
