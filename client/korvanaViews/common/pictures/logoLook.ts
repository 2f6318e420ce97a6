/** Pixels. The width and height to which a logo of any shape is scaled for these checks. */
export const sampleSize = 64

const channels = (pixels: Uint8ClampedArray, at: number) => [...pixels.subarray(4 * at, 4 * at + 4)]

/** True if nothing of the logo would be visible on white. */
export function isPale(pixels: Uint8ClampedArray): boolean {
  for (let at = 0; at < sampleSize ** 2; at++) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = channels(pixels, at)
    if (alpha > 64 && 0.21 * red + 0.72 * green + 0.07 * blue < 225) return false
  }
  return true
}

/**
 * Returns the share of a very tall logo's height that its mark takes at the top, with as much space below as above.
 * Nothing if no gap separates the mark from the text below.
 */
export function markShare(pixels: Uint8ClampedArray, { width, height }: { width: number; height: number }) {
  if (height < 1.7 * width) return undefined
  const ground = channels(pixels, 0)
  const isGround = (at: number) => channels(pixels, at).every((value, index) => Math.abs(value - ground[index]!) < 64)
  const rows = Array.from({ length: sampleSize }, (_, row) => row)
  const isBlank = (row: number) => rows.every((column) => isGround(row * sampleSize + column))
  const top = rows.findIndex((row) => !isBlank(row))
  const end = rows.findIndex((row) => row > top && isBlank(row))
  const isMark = (end - top) / sampleSize * height > 0.4 * width && rows.some((row) => row > end && !isBlank(row))
  return isMark ? Math.min(1, (end + top) / sampleSize) : undefined
}
