import { onMounted } from 'vue'
import { initTranslation } from '@/imports/scripts/modules/localize'
import { StateToggler } from '@/imports/scripts/modules/toggle-state'

/** Prepares the page each time a layout is mounted. */
export function initLayout(): void {
  onMounted(() => {
    StateToggler.restoreState(document.body)
    // Typing in a menu must not close it.
    for (const input of document.querySelectorAll('.dropdown input')) {
      for (const event of ['click', 'focus']) input.addEventListener(event, (heard) => heard.stopPropagation())
    }
    initTranslation()
  })
}
