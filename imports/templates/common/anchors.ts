import { shallowRef, watchEffect } from 'vue'

interface Anchor { id: string; text: string }

/** The links of the visitors' top bar to sections of the screen below it. */
export const anchors = shallowRef<readonly Anchor[]>([])

/** Shows the screen's sections in the top bar, for as long as the screen is open. */
export function useAnchors(sections: () => readonly Anchor[]): void {
  watchEffect((onCleanup) => {
    anchors.value = sections()
    onCleanup(() => (anchors.value = []))
  })
}
