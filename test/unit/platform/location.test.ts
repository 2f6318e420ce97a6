import { expect, it } from 'vitest'
import { withoutLocation } from '@/server/platform/files/location'

/** Returns bytes as Latin-1 text, in which all pictures are written here. */
const hex = (digits: string) => Buffer.from(digits.replaceAll(' ', ''), 'hex').toString('latin1')
const size = (bytes: number, length: number) => hex(length.toString(16).padStart(2 * bytes, '0'))
const backwards = (text: string) => text.split('').toReversed().join('')

/** Metadata of a photo that is turned by a quarter: with a pointer to its location, and the same without. */
const exif = `${hex('4949 2a00 08000000 0200 1201 0300 01000000 06000000 2588 0400 01000000 26000000 00000000')}Madrid`
const turned = hex('4d4d 002a 00000008 0001 0112 0003 00000001 00060000 00000000')

const segment = (kind: string, data: string) => hex(`ff${kind}`) + size(2, data.length + 2) + data
const scan = segment('da', 'head') + hex('01 ff00 02 ffd0 03')
const jpeg = (...segments: string[]) => hex('ffd8') + segments.join('') + hex('ffd9')
const colours = segment('e2', 'ICC_PROFILE\0colours')

const chunk = (kind: string, data: string, checksum = '00000000') => size(4, data.length) + kind + data + hex(checksum)
const png = (...chunks: string[]) => `\x89PNG\r\n\x1a\n${chunk('IHDR', 'head')}${chunks.join('')}${chunk('IEND', '')}`

const part = (kind: string, data: string) =>
  kind + backwards(size(4, data.length)) + data + '\0'.repeat(data.length % 2)
const webp = (flags: string, ...parts: string[]) =>
  part('RIFF', `WEBP${part('VP8X', `${hex(flags)}123456789`)}${part('VP8 ', 'pixel')}${parts.join('')}`)

const gifParts = (...parts: string[]) => [...parts, ''].map((data) => size(1, data.length) + data).join('')
/** A GIF with a table of two colours for all frames, and one for each frame. */
const gif = (...blocks: string[]) => `GIF89a${hex('0100 0100 80 00 00')}colour${blocks.join('')};`
const frame = `,${hex('0000 0000 0100 0100 80')}colour${hex('02')}${gifParts('pixels', 'pixel')}`
const remark = (kind: string, ...parts: string[]) => hex(`21${kind}`) + gifParts(...parts)
const [timing, repeated] = [remark('f9', 'time'), remark('ff', 'NETSCAPE2.0', 'end')]

const box = (kind: string, data: string) => size(4, data.length + 8) + kind + data

/** An AVIF file. Its items follow one another, after the tables with their types and places. */
function avif(...items: [type: string, data: string][]): string {
  const list = (entry: (index: number) => string) => size(2, items.length) + items.map((_, at) => entry(at)).join('')
  const data = (count: number) => items.slice(0, count).map(([, bytes]) => bytes).join('')
  const type = (at: number) => box('infe', `${hex('02000000')}${size(2, at + 1)}\0\0${items[at]![0]}\0`)
  const place = (first: number) => (at: number) =>
    size(2, at + 1) + hex('0000 0001') + size(4, first + data(at).length) + size(4, items[at]![1].length)
  const tables = (first: number) =>
    box('iloc', hex('00000000 4400') + list(place(first))) + box('iinf', hex('00000000') + list(type))
  const meta = (first: number) => box('meta', hex('00000000') + tables(first))
  const film = (first: number) => box('moov', box('mvhd', 'length') + box('trak', meta(first)))
  const head = (first: number) => box('ftyp', 'avif') + meta(first) + film(first)
  return head(head(0).length + 8) + box('mdat', data(items.length))
}
const blank = (text: string) => '\0'.repeat(text.length)

const pictures: [type: string, taken: string, served: string][] = [
  [
    'image/jpeg',
    jpeg(segment('e1', `Exif\0\0${exif}`), colours, segment('e1', 'XMP Madrid'), scan, segment('ed', 'Madrid'), scan)
    + jpeg(segment('db', 'Madrid')),
    jpeg(segment('e1', `Exif\0\0${turned}`), colours, scan, scan),
  ],
  [
    'image/jpeg',
    jpeg(
      segment('e1', `Exif\0\0${hex('4949 2a00 08000000 0000 00000000')}`), segment('e1', `Exif\0\0${exif}`),
      segment('ee', 'Adobe\0colours'), segment('ed', 'Adobe_Photoshop2.5:Madrid'), scan,
    ),
    jpeg(segment('ee', 'Adobe\0colours'), scan),
  ],
  [
    'image/png',
    `${png(chunk('eXIf', exif), chunk('IDAT', 'pixels'), chunk('iTXt', 'Madrid'), chunk('zTXt', 'Madrid'))}In Madrid`,
    png(chunk('eXIf', turned, 'd6674b69'), chunk('IDAT', 'pixels')),
  ],
  ['image/png', png(chunk('eXIf', exif).repeat(2)), png(chunk('eXIf', turned, 'd6674b69'))],
  [
    'image/gif',
    `${gif(repeated, remark('fe', 'In', 'Madrid'), timing, frame, remark('ff', 'XMP DataXMP', 'Madrid'), frame)}Madrid`,
    gif(repeated, timing, frame, frame),
  ],
  ['image/webp', webp('1c', part('EXIF', exif), part('XMP ', 'Madrid!')), webp('18', part('EXIF', turned))],
  [
    'image/avif',
    avif(['Exif', exif], ['av01', 'pixels'], ['mime', 'XMP Madrid']) + box('mpvd', 'In Madrid'),
    avif(['skip', blank(exif)], ['av01', 'pixels'], ['skip', blank('XMP Madrid')]) + box('mpvd', blank('In Madrid')),
  ],
]

it.each(pictures)('%s loses its location, and keeps pixels, colours and orientation', (type, taken, served) => {
  expect(withoutLocation[type]!(Buffer.from(taken, 'latin1')).toString('latin1')).toBe(served)
})

it.each(pictures)('%s loses its location even if the file is cut off', (type, taken) => {
  for (let length = 12; length < taken.length; length++) {
    expect(withoutLocation[type]!(Buffer.from(taken.slice(0, length), 'latin1')).includes('Madrid')).toBe(false)
  }
})

it.each([
  ['image/jpeg', jpeg(segment('db', '').repeat(100_000), segment('db', 'last'))],
  ['image/png', png(chunk('IDAT', '').repeat(100_000), chunk('IDAT', 'last'))],
  ['image/webp', webp('00', part('ALPH', '').repeat(100_000), part('ALPH', 'last'))],
])('%s with more parts than any picture has is not read to its end', (type, made) => {
  expect(withoutLocation[type]!(Buffer.from(made, 'latin1')).includes('last')).toBe(false)
})
