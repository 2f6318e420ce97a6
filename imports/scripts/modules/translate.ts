/** Used only by the layout in `imports/templates/classic/`, which is not built: screens contain their own texts. */

import { shallowReactive, watch } from 'vue'
import { catalogues, fallbackLanguage, filesRoute, type Texts } from '@/localize/project-i18n'
import { language } from './localize'

const known = shallowReactive({ ...catalogues })

watch(language, async (code) => {
  if (code in known) return
  try {
    const response = await fetch(`${filesRoute}${encodeURIComponent(code)}.json`)
    if (response.ok) known[code] = await response.json()
  } catch (error) {
    console.warn(`The texts of ${code} could not be loaded`, error)
  }
}, { immediate: true })

function textIn(code: string, key: string): string | undefined {
  let found: Texts | string | undefined = known[code]?.texts
  for (const step of key.split('.')) found = typeof found === 'object' ? found[step] : undefined
  return typeof found === 'string' ? found : undefined
}

/** Returns the text of a dotted key in the current language, or else in English, or else the key itself. Reactive. */
export const _ = (key: string): string => textIn(language.value, key) ?? textIn(fallbackLanguage, key) ?? key
