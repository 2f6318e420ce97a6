import { ref } from 'vue'
import { readStored, writeStored } from '@/client/platform/device/storage'

const STORED_AS = 'jq-appLang'

/** The language of the translated texts. The screens' own texts are Spanish and do not change with it. */
export const language = ref('en')

/** Restores the stored language. From then on a click on an element with `data-set-lang` changes it. */
export function initTranslation(): void {
  setLanguage(readStored(STORED_AS) ?? 'en')
  document.addEventListener('click', chooseLanguage)
}

function setLanguage(code: string) {
  language.value = code
  writeStored(STORED_AS, code)
}

function chooseLanguage({ target }: Event) {
  const choice = target instanceof Element && target.closest<HTMLElement>('[data-set-lang]')
  if (!choice || !choice.dataset.setLang) return
  setLanguage(choice.dataset.setLang)
  // The button before a drop-down menu shows the chosen entry.
  if (choice.matches('.dropdown-item')) {
    choice.parentElement?.previousElementSibling?.replaceChildren(...choice.cloneNode(true).childNodes)
  }
}
