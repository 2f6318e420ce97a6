import { onMounted } from 'vue'
import { initScreenFull } from '@/imports/scripts/modules/fullscreen'
import { initToggleState } from '@/imports/scripts/modules/toggle-state'
import { initTriggerResize } from '@/imports/scripts/modules/trigger-resize'

/** Activates the controls around the screen when a top bar is mounted. */
export function initTopNavbar(): void {
  onMounted(() => {
    initTriggerResize()
    initToggleState()
    initScreenFull()
  })
}
