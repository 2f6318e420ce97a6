import { onScopeDispose, type Ref, ref } from 'vue'

/** Returns the part of the window that a phone's keyboard leaves free, as CSS variables. */
export function useVisibleArea(): Ref<Record<string, string>> {
  const variables = ref({})
  const area = window.visualViewport
  if (!area) return variables

  const measure = () => {
    // Zooming in should enlarge the page, and not change its layout.
    variables.value = area.scale > 1.01
      ? {}
      : { '--visible-height': `${area.height}px`, '--visible-top': `${area.offsetTop}px` }
  }
  const listening = new AbortController()
  for (const event of ['resize', 'scroll']) area.addEventListener(event, measure, { signal: listening.signal })
  onScopeDispose(() => listening.abort())
  measure()
  return variables
}
