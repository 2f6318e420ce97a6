import { isPicture } from './types'

/**
 * Finds pictures with too many pixels: a browser needs four bytes for each, however small the file is. Reads the size
 * from the file in the same way as browsers.
 */

const mostPixels = 50 * 1024 * 1024

/** Returns why this must not be shown as a picture, or `undefined`. */
export function pictureProblem(type: string, picture: Buffer): string | undefined {
  if (!isPicture(type)) return 'La foto debe ser una imagen'
  const sizes = sizesIn[type]?.(picture) ?? []
  if (!sizes.some(([width, height]) => width * height > mostPixels)) return undefined
  return 'La foto tiene demasiados píxeles: caben 50 megapíxeles. Hazla más pequeña y vuelve a subirla.'
}

type Size = [width: number, height: number]

/** Parts of a file. No real picture has so many, and reading a file that consists of them would block the server. */
const mostParts = 10_000
const endless: Size[] = [[Infinity, Infinity]]

/** Reads a number. Bytes beyond the end are 0. */
function number(bytes: Buffer, at: number, length: number): number {
  let sum = 0
  for (let place = at; place < at + length; place++) sum = sum * 256 + (bytes[place] ?? 0)
  return sum
}
/** Reads a little-endian number, as in GIF and WebP. */
const reversed = (bytes: Buffer, at: number, length: number) =>
  bytes.subarray(at, at + length).reduceRight((sum, byte) => sum * 256 + byte, 0)

const sizesIn: Record<string, (picture: Buffer) => Size[]> = {
  'image/png': (picture) =>
    picture.toString('latin1', 12, 16) === 'IHDR' ? [[number(picture, 16, 4), number(picture, 20, 4)]] : [],
  'image/jpeg': jpegSizes,
  'image/gif': gifSizes,
  'image/webp': webpSizes,
  'image/avif': avifSizes,
}

/** Reads the size from the first frame, after all metadata. Between two parts, browsers skip all but markers. */
function jpegSizes(picture: Buffer): Size[] {
  const marker = /\xff([^\0\xff])/g
  const text = picture.toString('latin1')
  marker.lastIndex = 2
  for (let found = marker.exec(text), parts = 0; found; found = marker.exec(text)) {
    if (++parts > mostParts) return endless
    const [kind, at] = [found[1]!.charCodeAt(0), marker.lastIndex]
    const isFrame = kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind)
    if (isFrame) return [[number(picture, at + 5, 2), number(picture, at + 3, 2)]]
    const isAlone = kind === 1 || (kind >= 0xd0 && kind <= 0xd7)
    if (!isAlone) marker.lastIndex = at + number(picture, at, 2)
  }
  return []
}

/** Returns the size of the file's screen. A first frame that does not fit enlarges it. */
function gifSizes(picture: Buffer): Size[] {
  const flags = number(picture, 10, 1)
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  while (picture[at] === 0x21) {
    at += 2
    for (let length = picture[at]; length; length = picture[at]) at += 1 + length
    at++
  }
  const side = (ofScreen: number, start: number, length: number) =>
    Math.max(reversed(picture, ofScreen, 2), reversed(picture, at + start, 2) + reversed(picture, at + length, 2))
  return [[side(6, 1, 5), side(8, 3, 7)]]
}

function webpSizes(picture: Buffer): Size[] {
  const kind = picture.toString('latin1', 12, 16)
  if (kind === 'VP8X') return [[reversed(picture, 24, 3) + 1, reversed(picture, 27, 3) + 1]]
  if (kind === 'VP8 ') return [[reversed(picture, 26, 2) & 0x3fff, reversed(picture, 28, 2) & 0x3fff]]
  const both = reversed(picture, 21, 4)
  return kind === 'VP8L' ? [[(both & 0x3fff) + 1, ((both >>> 14) & 0x3fff) + 1]] : []
}

/**
 * Returns the sizes of all items (`ispe`), and of all tracks of a film (`tkhd`). Both boxes end with width and
 * height. In that of a track, each has a fraction, which is skipped.
 */
function avifSizes(picture: Buffer): Size[] {
  const text = picture.toString('latin1')
  const boxes: [box: RegExp, length: number][] = [[/ispe\0{4}.{8}/gs, 4], [/tkhd\0.{83}/gs, 2], [/tkhd[^\0].{95}/gs, 2]]
  const sizes: Size[] = []
  for (const [box, length] of boxes) {
    for (const { index, 0: { length: whole } } of text.matchAll(box)) {
      const end = index + whole
      sizes.push([number(picture, end - 8, length), number(picture, end - 4, length)])
      if (sizes.length > mostParts) return endless
    }
  }
  return sizes
}
