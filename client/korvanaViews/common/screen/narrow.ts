import { readonly, ref } from 'vue'

/** Whether the window is as narrow as a phone's: screens then show lists for tables, and sheets for menus. */
const query = matchMedia('(max-width: 767.98px)')
const narrow = ref(query.matches)
query.addEventListener('change', () => (narrow.value = query.matches))

export const isNarrow = readonly(narrow)
