import { onScopeDispose } from 'vue'

/** The uploads of an editor's picture slots, which its save waits for. */
export function useRunningUploads<Slot>() {
  /** The latest upload of each slot, while it runs. */
  const running = new Map<Slot, Promise<string | undefined>>()
  let isGone = false
  onScopeDispose(() => (isGone = true))

  async function follow(slot: Slot, upload: Promise<string | undefined>): Promise<void> {
    running.set(slot, upload)
    await upload
    if (running.get(slot) === upload) running.delete(slot)
  }

  /** Waits for the uploads under way, and tells whether all of them have arrived in an editor that is still open. */
  async function uploaded(): Promise<boolean> {
    while (running.size) if ((await Promise.all(running.values())).includes(undefined)) return false
    return !isGone
  }

  return { follow, uploaded }
}
