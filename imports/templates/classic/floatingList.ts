import { type CSSProperties, nextTick, ref, shallowRef } from 'vue'
import type { Group } from './sampleMenu'
import { bodyHas } from './sideMenu'

/** Where the menu has no room to unfold a group, its list floats beside it, over a backdrop that takes it away. */
export function useFloatingList() {
  const group = shallowRef<Group>()
  const place = ref<CSSProperties>()
  const hasBackdrop = ref(false)

  /** Of an item of the menu; one without a list only takes the last one away. */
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
