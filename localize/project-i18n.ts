/** Only the layout in `imports/templates/classic/` uses this, and it is not built: screens hold their own texts. */

import en from './i18n/en.json'
import es from './i18n/es.json'

export interface Texts {
  [key: string]: string | Texts
}

interface Catalogue {
  name: string
  nativeName: string
  texts: Texts
}

/** The catalogues that come with the page. */
export const catalogues: Record<string, Catalogue> = { en, es }

/** Its text stands in where a language has none. */
export const fallbackLanguage = 'en'

/** Any other language may be chosen too: its catalogue is asked for here, as `<code>.json`. */
export const filesRoute = '/localize/i18n/'
