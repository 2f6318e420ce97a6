import { onBeforeUnmount, onMounted } from 'vue'

/** For a screen that uses the whole width, with margins of its own: the layout's are gone while it is shown. */
export function useWholeWidth(): void {
  onMounted(() => document.body.classList.add('layout-h-nm'))
  onBeforeUnmount(() => document.body.classList.remove('layout-h-nm'))
}
