import { type Ref, watch } from 'vue'
import type { Router } from 'vue-router'
import { isBusy } from './busy'

/** Something that lies over the screen: a dialog, an alert, a menu. */
interface Layer {
  /** The person wants it away, by Escape or Back. It may refuse: but a phone has no other way out than Back. */
  dismiss(isBack?: boolean): unknown
  /** Its screen is left. */
  end?(): void
}

/** The topmost last. */
const layers = new Set<Layer>()

/** Lets Back come to us where it would leave the whole page. */
let catchBack = (): void => {}

/** Lays something over all else, until the returned function is called. */
export function addLayer(layer: Layer): () => void {
  catchBack()
  layers.add(layer)
  return () => void layers.delete(layer)
}

/** For a menu or a sheet of one's own: Escape, Back and leaving the screen close it. */
export function useLayer(isOpen: Ref<boolean>, close = (): void => void (isOpen.value = false)): void {
  watch(isOpen, (now, _, onCleanup) => {
    if (now) onCleanup(addLayer({ dismiss: close, end: close }))
  }, { immediate: true, flush: 'sync' })
}

/** Escape and Back take away the topmost layer and stay on the screen; leaving the screen ends all of them. */
export function tieLayersTo(router: Router): void {
  const pressedBack = followBackButton(router)
  const { history } = router.options
  const place = () => Number(history.state.position)
  /** The place of an entry that repeats the very first one, for Back to take away. */
  let spare: number | undefined
  catchBack = () => {
    // Not in the middle of a Back, which may turn out to be none: its screen's own entry would be lost.
    const isLeaving = history.location !== router.currentRoute.value.fullPath
    if (spare || history.state.back || isLeaving) return
    history.push(history.location, { back: null })
    spare = place()
  }

  addEventListener('keydown', ({ key, defaultPrevented, isComposing }) => {
    if (key === 'Escape' && !defaultPrevented && !isComposing) dismissTopmost()
  })

  router.beforeEach((to, from) => {
    if (!pressedBack()) return true
    // A blocked page holds too: nobody could answer what its screen asks before it is left.
    if (layers.size || isBusy.value) {
      // Once the address is the former one again: a question about leaving, thus answered, turns it back as well.
      addEventListener('popstate', () => dismissTopmost(true), { once: true })
      return false
    }
    // Only the repeated entry has been left so far: whoever goes back means the screen.
    if (spare && place() < spare && to.fullPath === from.fullPath) {
      spare = undefined
      window.history.back()
    }
    return true
  })

  router.afterEach((to, from, failure) => {
    if (!failure && to.path !== from.path) endLayers()
  })
}

/** Takes away all that lies over a screen which is gone, without asking. */
export function endLayers(): void {
  for (const layer of [...layers].toReversed()) layer.end?.()
}

function dismissTopmost(isBack = false): void {
  if (!isBusy.value) [...layers].at(-1)?.dismiss(isBack)
}

/**
 * Tells, once, whether the person has moved through the history. Browsers report a screen's own `router.back()` in the
 * same way, and that one means to leave.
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
