import { shallowRef, watchEffect } from 'vue'

interface Anchor { id: string; text: string }

/** Where the visitors' top bar leads within the screen under it. */
export const anchors = shallowRef<readonly Anchor[]>([])

/** Offers the screen's sections there, for as long as it lives. */
export function useAnchors(sections: () => readonly Anchor[]): void {
  watchEffect((onCleanup) => {
    anchors.value = sections()
    onCleanup(() => (anchors.value = []))
  })
}
