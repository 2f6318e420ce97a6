import { onMounted, ref } from 'vue'
import { isActiveRouteBoolean } from '@/client/activeroute.helper'
import { type Group, sampleMenu } from './sampleMenu'

/** True if the body has one of the classes, which are the menu's modes. Any switch may change them at any time. */
export const bodyHas = (...names: string[]): boolean => names.some((name) => document.body.classList.contains(name))

/** The id of the open part of the menu: a group's list, or the user block. */
export const unfolded = ref<string>()

export function toggleUnfolded(id: string): void {
  // In hover mode the lists float instead of unfolding.
  const staysShut = id !== 'user-block' && bodyHas('aside-hover')
  unfolded.value = unfolded.value === id || staysShut ? undefined : id
}

export const holdsCurrentRoute = ({ entries, unmarked }: Group): boolean =>
  !unmarked && entries.some(([, route]) => isActiveRouteBoolean({ regex: route }))

/** Opens the group of the current route. On a phone, a click beside the menu closes the menu. */
export function initSidebar(): void {
  unfolded.value = undefined
  onMounted(() => {
    const current = sampleMenu.filter((item) => 'entries' in item).find(holdsCurrentRoute)
    // After the layout has restored the stored modes: it is mounted later than its parts.
    if (current) queueMicrotask(() => toggleUnfolded(current.id))
    const menu = document.querySelector('[data-sidebar-anyclick-close]')
    menu?.closest('.wrapper')?.addEventListener('click', closePhoneMenu)
  })
}

function closePhoneMenu({ target }: Event) {
  const isBeside = target instanceof Element && !target.closest('.aside-container, #user-block-toggle')
  if (isBeside) document.body.classList.remove('aside-toggled')
}
