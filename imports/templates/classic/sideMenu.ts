import { onMounted, ref } from 'vue'
import { isActiveRouteBoolean } from '@/client/activeroute.helper'
import { type Group, sampleMenu } from './sampleMenu'

/** The menu's modes are classes of the body, which switches anywhere may change: they are read at each event. */
export const bodyHas = (...names: string[]): boolean => names.some((name) => document.body.classList.contains(name))

/** The id of the one part of the menu that is open: a group's list, or the user block. */
export const unfolded = ref<string>()

export function toggleUnfolded(id: string): void {
  // In hover mode the lists only float.
  const staysShut = id !== 'user-block' && bodyHas('aside-hover')
  unfolded.value = unfolded.value === id || staysShut ? undefined : id
}

export const holdsCurrentRoute = ({ entries, unmarked }: Group): boolean =>
  !unmarked && entries.some(([, route]) => isActiveRouteBoolean({ regex: route }))

/** Opens the group of the current route, and lets a click beside the phone's menu close it. */
export function initSidebar(): void {
  unfolded.value = undefined
  onMounted(() => {
    const current = sampleMenu.filter((item) => 'entries' in item).find(holdsCurrentRoute)
    // Once the layout, which is mounted after its parts, has restored the stored modes.
    if (current) queueMicrotask(() => toggleUnfolded(current.id))
    const menu = document.querySelector('[data-sidebar-anyclick-close]')
    menu?.closest('.wrapper')?.addEventListener('click', closePhoneMenu)
  })
}

function closePhoneMenu({ target }: Event) {
  const isBeside = target instanceof Element && !target.closest('.aside-container, #user-block-toggle')
  if (isBeside) document.body.classList.remove('aside-toggled')
}
