import { type CSSProperties, nextTick, ref, shallowRef } from 'vue'
import type { Group } from './sampleMenu'
import { bodyHas } from './sideMenu'

/** Shows a group's list beside the menu where there is no room to unfold it, over a backdrop that closes it. */
export function useFloatingList() {
  const group = shallowRef<Group>()
  const place = ref<CSSProperties>()
  const hasBackdrop = ref(false)

  /** Called for an item of the menu. An item without a list only closes the last one. */
  async function toggleMenuItem({ type, currentTarget: item }: Event, itsGroup?: Group): Promise<void> {
    const wanted = document.documentElement.classList.contains('touch') ? 'click' : 'mouseenter'
    if (type !== wanted || !bodyHas('aside-collapsed', 'aside-collapsed-text', 'aside-hover')) return
    const aside = item instanceof Element && item.closest('.aside-container')
    if (!aside) return

    const isFixed = bodyHas('layout-fixed')
    const top = item.getBoundingClientRect().top - aside.getBoundingClientRect().top
    group.value = itsGroup
    hasBackdrop.value = true
    place.value = { position: isFixed ? 'fixed' : 'absolute', top: `${top}px`, bottom: 'auto' }

    await nextTick()
    const height = aside.querySelector('.nav-floating')?.scrollHeight ?? 0
    if (top + height > aside.clientHeight) place.value.bottom = 0
  }

  function removeFloatingNav(): void {
    group.value = undefined
    hasBackdrop.value = false
  }

  return { group, place, hasBackdrop, toggleMenuItem, removeFloatingNav }
}
