const key = 'korvana-device'

/** A random text by which the server knows this device again: strangers who guess passwords cannot shut it out. */
export function deviceMark(): string | undefined {
  try {
    const kept = localStorage.getItem(key) ?? Array.from(crypto.getRandomValues(new Uint32Array(4)), String).join('-')
    localStorage.setItem(key, kept)
    return kept
  } catch {
    // Without storage the device is a new one every time.
    return undefined
  }
}
