import { withStorage } from '../device/storage'

const key = 'korvana-device'

/**
 * Returns a random text by which the server recognises this device, so that strangers who guess passwords cannot lock
 * it out. Without storage there is none, and the device counts as a new one every time.
 */
export const deviceMark = (): string | undefined => withStorage((storage) => {
  const kept = storage.getItem(key) ?? Array.from(crypto.getRandomValues(new Uint32Array(4)), String).join('-')
  storage.setItem(key, kept)
  return kept
})
