import { readonly, ref } from 'vue'

/** `isNarrow` is true for a window as narrow as a phone's. Screens then show lists for tables, and sheets for menus. */
const query = matchMedia('(max-width: 767.98px)')
const narrow = ref(query.matches)
query.addEventListener('change', () => (narrow.value = query.matches))

export const isNarrow = readonly(narrow)
