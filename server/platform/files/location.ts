import { gzipSync } from 'node:zlib'
import { cleanAvif } from './avif'

/**
 * Removes the location from pictures, by type. Cameras write it into Exif, XMP and IPTC data. These are removed as a
 * whole, and the pixels stay the same. Only the orientation is written again, or a portrait would lie on its side.
 */
export const withoutLocation: Partial<Record<string, (picture: Buffer) => Buffer>> = {
  'image/jpeg': cleanJpeg,
  'image/png': cleanPng,
  'image/gif': cleanGif,
  'image/webp': cleanWebp,
  'image/avif': cleanAvif,
  'image/heic': cleanAvif,
}

const latin1 = (text: string) => Buffer.from(text, 'latin1')
const exifName = 'Exif\0\0'

/** Parts after which a file is cut off. No real picture has more, and a file of empty ones would block the server. */
const mostParts = 20_000

function cleanJpeg(picture: Buffer): Buffer {
  const text = picture.toString('latin1')
  // In the pixels, a byte FF is followed by 00 or by the number of a restart, which do not match.
  const marker = /\xff[\xc0-\xcf\xd9-\xfe]/g
  const kept: Buffer[] = []
  let from = 0
  let hasExif = false
  for (let found = marker.exec(text), parts = 0; found; found = marker.exec(text)) {
    const start = found.index
    const kind = picture.readUInt8(start + 1)
    // Nothing after the picture is kept. Phones append further pictures and films, which have locations too.
    const isLast = kind === 0xd9 || start + 4 > picture.length || ++parts > mostParts
    if (isLast) return Buffer.concat([...kept, picture.subarray(from, start + 2)])
    const end = (marker.lastIndex = start + 2 + picture.readUInt16BE(start + 2))
    const isRemark = kind >= 0xe0 && !/^(JFIF\0|ICC_PROFILE\0|Adobe\0)/.test(text.slice(start + 4, start + 16))
    if (!isRemark) continue
    kept.push(picture.subarray(from, start))
    from = end
    // If there are several Exif parts, readers use only the first, even if it has no orientation.
    if (hasExif || !text.startsWith(exifName, start + 4)) continue
    hasExif = true
    const exif = orientationOnly(picture.subarray(start + 4, end))
    if (exif) kept.push(Buffer.from([0xff, 0xe1, 0, 2 + exifName.length + exif.length]), latin1(exifName), exif)
  }
  return Buffer.concat([...kept, picture.subarray(from)])
}

function cleanPng(picture: Buffer): Buffer {
  const kept = [picture.subarray(0, 8)]
  let isTurned = false
  for (let start = 8, kind = '', parts = 0; start + 8 <= picture.length && kind !== 'IEND' && parts++ < mostParts;) {
    const end = start + 12 + picture.readUInt32BE(start)
    kind = picture.toString('latin1', start + 4, start + 8)
    if (!/^([ez]xif|[tiz].xt|cabx)$/i.test(kind)) kept.push(picture.subarray(start, end))
    const exif = kind === 'eXIf' && !isTurned && orientationOnly(picture.subarray(start + 8, end - 4))
    if (exif) {
      const chunk = Buffer.concat([latin1(kind), exif])
      kept.push(Buffer.from([0, 0, 0, exif.length]), chunk, checksum(chunk))
      isTurned = true
    }
    start = end
  }
  return Buffer.concat(kept)
}

/** Returns the CRC-32 of a PNG chunk, which also ends a gzip stream. Early versions of Node.js 20 lack `zlib.crc32`. */
const checksum = (bytes: Buffer) => gzipSync(bytes).subarray(-8, -4).swap32()

/**
 * Removes comments and XMP, which are blocks between the frames. Each ends with an empty part. The number of
 * repetitions is such a block too, and stays.
 */
function cleanGif(picture: Buffer): Buffer {
  const colours = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  let start = 13 + colours(picture[10])
  const kept = [picture.subarray(0, start)]
  for (let parts = 0; [0x21, 0x2c].includes(picture[start] ?? 0) && parts++ < mostParts;) {
    const isFrame = picture[start] === 0x2c
    let end = start + (isFrame ? 11 + colours(picture[start + 9]) : 2)
    for (let length = picture[end]; length; length = picture[end]) end += 1 + length
    const isOfFilm = picture[start + 1] === 0xf9 || picture.toString('latin1', start + 3, start + 11) === 'NETSCAPE'
    if (isFrame || isOfFilm) kept.push(picture.subarray(start, end + 1))
    start = end + 1
  }
  return Buffer.concat([...kept, latin1(';')])
}

function cleanWebp(picture: Buffer): Buffer {
  const kept = [picture.subarray(0, 12)]
  const flags = { exif: 0x08, xmp: 0x04 }
  let gone = flags.exif | flags.xmp
  const length = Math.min(picture.length, 8 + picture.readUInt32LE(4))
  for (let start = 12, parts = 0; start + 8 <= length && parts++ < mostParts;) {
    const size = picture.readUInt32LE(start + 4)
    const end = start + 8 + size + (size % 2)
    const kind = picture.toString('latin1', start, start + 4)
    if (/^(VP8[ LX]|ALPH|ANIM|ANMF|ICCP)$/.test(kind)) kept.push(picture.subarray(start, end))
    const exif = kind === 'EXIF' && orientationOnly(picture.subarray(start + 8, end))
    if (exif) {
      kept.push(latin1(kind), Buffer.from([exif.length, 0, 0, 0]), exif)
      gone = flags.xmp
    }
    start = end
  }
  // The header contains the size of the file, and the kinds of its chunks. Both may have changed.
  const clean = Buffer.concat(kept)
  clean.writeUInt32LE(clean.length - 8, 4)
  if (clean.length > 20 && clean.toString('latin1', 12, 16) === 'VP8X') clean[20] = clean.readUInt8(20) & ~gone
  return clean
}

/** Returns Exif data with only the orientation of the given data, or `undefined` if that has none. */
function orientationOnly(given: Buffer): Buffer | undefined {
  const exif = given.toString('latin1', 0, exifName.length) === exifName ? given.subarray(exifName.length) : given
  const isLittleEndian = exif.toString('latin1', 0, 2) === 'II'
  const read = (at: number, bytes: number) =>
    at + bytes > exif.length ? 0 : exif[isLittleEndian ? 'readUIntLE' : 'readUIntBE'](at, bytes)
  const directory = read(4, 4)
  const end = Math.min(directory + 2 + 12 * read(directory, 2), exif.length)
  for (let entry = directory + 2; entry < end; entry += 12) {
    if (read(entry, 2) !== 0x0112) continue
    const orientation = read(entry + 8, 2).toString(16).padStart(4, '0')
    // The header, and a directory with one entry: its tag, "one short number", the value, and no further directory.
    const fields = ['4d4d002a00000008', '0001', '0112', '000300000001', `${orientation}0000`, '00000000']
    return Buffer.from(fields.join(''), 'hex')
  }
  return undefined
}
