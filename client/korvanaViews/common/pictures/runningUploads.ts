import { onScopeDispose } from 'vue'

/** Tracks the pending uploads of an editor's picture slots, for which saving waits. */
export function useRunningUploads<Slot>() {
  /** The latest upload of each slot, while it runs. */
  const running = new Map<Slot, Promise<string | undefined>>()
  let isGone = false
  onScopeDispose(() => (isGone = true))

  async function track(slot: Slot, upload: Promise<string | undefined>): Promise<void> {
    running.set(slot, upload)
    await upload
    if (running.get(slot) === upload) running.delete(slot)
  }

  /** Waits for the pending uploads. Returns whether all have succeeded, and the editor is still open. */
  async function waitForUploads(): Promise<boolean> {
    while (running.size) if ((await Promise.all(running.values())).includes(undefined)) return false
    return !isGone
  }

  return { track, waitForUploads }
}
