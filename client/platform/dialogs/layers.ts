import { type Ref, watch } from 'vue'
import type { Router } from 'vue-router'
import { isBusy } from './busy'

/** Something that lies over the screen: a dialog, an alert, a menu. */
interface Layer {
  /** Called when the person presses Escape or Back. It may refuse Escape, but Back is a phone's only way out. */
  dismiss(isBack?: boolean): unknown
  /** Called when the screen below is left. */
  end?(): void
}

/** The open layers, the topmost last. */
const layers = new Set<Layer>()

/** Adds a history entry if there is none to go back to: otherwise Back would leave the whole page. */
let addHistoryEntry = (): void => {}

/** Adds a layer above all others. The returned function removes it. */
export function addLayer(layer: Layer): () => void {
  addHistoryEntry()
  layers.add(layer)
  return () => void layers.delete(layer)
}

/** Makes a menu or a sheet a layer while it is open: Escape, Back and leaving the screen close it. */
export function useLayer(isOpen: Ref<boolean>, close = (): void => void (isOpen.value = false)): void {
  watch(isOpen, (now, _, onCleanup) => {
    if (now) onCleanup(addLayer({ dismiss: close, end: close }))
  }, { immediate: true, flush: 'sync' })
}

/** Makes Escape and Back close the topmost layer and stay on the screen. Leaving the screen closes all layers. */
export function tieLayersTo(router: Router): void {
  const pressedBack = followBackButton(router)
  const { history } = router.options
  const place = () => Number(history.state.position)
  /** The position of the entry that `addHistoryEntry` has added: a copy of the first one, which Back can use up. */
  let addedEntry: number | undefined
  addHistoryEntry = () => {
    // Not while the page is still deciding about a Back: if the person stays, the screen's own entry would be lost.
    const isLeaving = history.location !== router.currentRoute.value.fullPath
    if (addedEntry || history.state.back || isLeaving) return
    history.push(history.location, { back: null })
    addedEntry = place()
  }

  addEventListener('keydown', ({ key, defaultPrevented, isComposing }) => {
    if (key === 'Escape' && !defaultPrevented && !isComposing) dismissTopmost()
  })

  router.beforeEach((to, from) => {
    if (!pressedBack()) return true
    // Back does not leave a blocked page either, since nobody could answer a question that its screen asks first.
    if (layers.size || isBusy.value) {
      // Waits until the router has restored the address. If the layer is a question about leaving, closing it makes the
      // router restore the address too.
      addEventListener('popstate', () => dismissTopmost(true), { once: true })
      return false
    }
    // Back has only used up the added entry so far, but the person wants to leave the screen.
    if (addedEntry && place() < addedEntry && to.fullPath === from.fullPath) {
      addedEntry = undefined
      window.history.back()
    }
    return true
  })

  router.afterEach((to, from, failure) => {
    if (!failure && to.path !== from.path) endLayers()
  })
}

/** Closes all layers without asking, since their screen has been left. */
export function endLayers(): void {
  for (const layer of [...layers].toReversed()) layer.end?.()
}

function dismissTopmost(isBack = false): void {
  if (!isBusy.value) [...layers].at(-1)?.dismiss(isBack)
}

/**
 * Returns a function that tells, once, whether the person has moved through the history. Browsers report a screen's own
 * `router.back()` in the same way, but that one is meant to leave the screen.
 */
function followBackButton({ options: { history } }: Router): () => boolean {
  const { go } = history
  let byScreen = false
  let pressed = false

  history.go = (delta, isTold = true) => {
    byScreen = isTold
    go(delta, isTold)
  }
  history.listen(() => {
    pressed = !byScreen
    byScreen = false
  })

  return () => {
    const answer = pressed
    pressed = false
    return answer
  }
}
