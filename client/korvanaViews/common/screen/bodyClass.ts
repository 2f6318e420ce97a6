import { onScopeDispose } from 'vue'

const wearers = new Map<string, number>()

/** Gives the body a class while any component that uses it is shown. */
export function useBodyClass(name: string): void {
  function count(change: number): void {
    const now = (wearers.get(name) ?? 0) + change
    wearers.set(name, now)
    document.body.classList.toggle(name, now > 0)
  }
  count(1)
  onScopeDispose(() => count(-1))
}
