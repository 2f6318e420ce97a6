import { expect, it } from 'vitest'
import { pictureProblem } from '@/server/platform/files/pixels'

/** Writes each number with `length` bytes, the highest byte first. `low` writes the lowest first. */
const high = (length: number, ...values: number[]) => Buffer.concat(values.map((value) => {
  const bytes = Buffer.alloc(length)
  bytes.writeUIntBE(value, 0, length)
  return bytes
})).toString('latin1')
const low = (length: number, ...values: number[]) =>
  values.map((value) => high(length, value).split('').toReversed().join('')).join('')
const gap = (length: number) => '\0'.repeat(length)

const webp = (part: string) => `RIFF${gap(4)}WEBP${part.slice(0, 4)}${gap(4)}${part.slice(4)}`
const gif = (side: number, frame: number) =>
  `GIF89a${low(2, side, side)}\x80\0\0${gap(6)}!\xfe\x02,,\x01,\0,${low(2, 0, 0, frame, frame)}\0`
const thumbnail = `\xff\xe1${high(2, 21)}Exif\0\0\xff\xc0\0\x11\x08${high(2, 160, 120)}${gap(4)}`

it.each<[string, string, (side: number) => string]>([
  ['a PNG', 'image/png', (side) => `\x89PNG\r\n\x1a\n${high(4, 13)}IHDR${high(4, side, side)}`],
  ['a JPEG', 'image/jpeg', (side) => `\xff\xd8${thumbnail}??\xff\0\xff\xff\xc2\0\x11\x08${high(2, side, side)}`],
  ['a GIF', 'image/gif', (side) => gif(side, 10)],
  ['a GIF whose first frame is larger than its screen', 'image/gif', (side) => gif(10, side)],
  ['a WebP', 'image/webp', (side) => webp(`VP8 ${gap(3)}\x9d\x01\x2a${low(2, side, side)}`)],
  ['a WebP without loss', 'image/webp', (side) => webp(`VP8L/${low(4, (side - 1) * 2 ** 14 + side - 1)}`)],
  ['a WebP with parts', 'image/webp', (side) => webp(`VP8X${gap(4)}${low(3, side - 1, side - 1)}`)],
  ['an AVIF', 'image/avif', (side) => `ftypavifispe${gap(4)}${high(4, 90, 90)}ispe${gap(4)}${high(4, side, side)}`],
  ['an AVIF film', 'image/avif', (side) => `ftypavistkhd\0${gap(75)}${high(2, side, 0, side, 0)}`],
])('%s of more than 50 megapixels is refused', (_, type, pictureOf) => {
  const problemOf = (side: number) => pictureProblem(type, Buffer.from(pictureOf(side), 'latin1'))
  expect([problemOf(7200), problemOf(16_000)]).toEqual([undefined, expect.stringContaining('50 megapíxeles')])
})

it.each([
  ['a JPEG', 'image/jpeg', '\xff\x01'],
  ['an AVIF', 'image/avif', `ispe${gap(12)}`],
])('%s with more parts than any picture has is refused', (_, type, part) => {
  const problemOf = (parts: number) => pictureProblem(type, Buffer.from(gap(2) + part.repeat(parts), 'latin1'))
  expect([problemOf(1000), problemOf(100_000)]).toEqual([undefined, expect.stringContaining('50 megapíxeles')])
})
