import { expect, it } from 'vitest'
import { isPale, markShare, sampleSize } from '@/client/korvanaViews/common/pictures/logoLook'

/** Draws a logo of some rows, given as shares of its height, on a transparent or a white background. */
function logo(rows: [from: number, to: number][], { ink = 0, ground = 0 } = {}): Uint8ClampedArray {
  const pixels = new Uint8ClampedArray(4 * sampleSize ** 2).fill(ground)
  for (const [from, to] of rows) {
    for (let row = from * sampleSize; row < to * sampleSize; row++) {
      const start = 4 * (row * sampleSize + 8)
      pixels.fill(ink, start, start + 4 * 48)
      for (let at = start + 3; at < start + 4 * 48; at += 4) pixels[at] = 255
    }
  }
  return pixels
}

const narrow = { width: 300, height: 900 }

it.each([
  ['above its words', logo([[0.125, 0.375], [0.5, 0.75]]), narrow, 0.5],
  ['on white', logo([[0, 0.25], [0.5, 0.75]], { ground: 255 }), narrow, 0.25],
  ['beside them', logo([[0.125, 0.375], [0.5, 0.75]]), { width: 900, height: 900 }, undefined],
  ['that is the whole logo', logo([[0.125, 0.75]]), narrow, undefined],
  ['too low to be one', logo([[0, 0.0625], [0.125, 0.75]]), narrow, undefined],
])('The mark of a very tall logo can stand alone if there is one above its words: %s', (_, pixels, size, share) => {
  expect(markShare(pixels, size)).toBe(share)
})

it('A logo that would be invisible on white is recognised', () => {
  expect([logo([[0, 0.5]], { ink: 250 }), logo([[0, 0.5]], { ink: 90 })].map(isPale)).toEqual([true, false])
})
