import { withStorage } from '../device/storage'

const key = 'korvana-device'

/**
 * A random text by which the server knows this device again: strangers who guess passwords cannot shut it out. Without
 * storage the device is a new one every time.
 */
export const deviceMark = (): string | undefined => withStorage((storage) => {
  const kept = storage.getItem(key) ?? Array.from(crypto.getRandomValues(new Uint32Array(4)), String).join('-')
  storage.setItem(key, kept)
  return kept
})
