/**
 * Texts in several languages. Only the layout in `imports/templates/classic/` uses them, and it is not built: screens
 * contain their own texts.
 */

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

/** The language whose texts are used where another one has none. */
export const fallbackLanguage = 'en'

/** The address of the catalogues of all other languages, as `<code>.json`. */
export const filesRoute = '/localize/i18n/'
