import { onMounted } from 'vue'
import { initScreenFull } from '@/imports/scripts/modules/fullscreen'
import { initToggleState } from '@/imports/scripts/modules/toggle-state'
import { initTriggerResize } from '@/imports/scripts/modules/trigger-resize'

/** Each top bar makes the controls answer that stand around the screen when it is drawn. */
export function initTopNavbar(): void {
  onMounted(() => {
    initTriggerResize()
    initToggleState()
    initScreenFull()
  })
}
