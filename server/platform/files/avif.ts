interface Span { start: number; end: number }

/** Limits that no real picture reaches. A file that consists of boxes alone would block the server. */
const most = { boxes: 5000, tables: 8, remarks: 16 }

/** The boxes of the picture itself. Phones append others, with a film or the picture's history. */
const ofPicture = /^(ftyp|meta|mdat|moov|moof)$/

/**
 * Removes Exif and XMP from AVIF and HEIC files, where they are items that a table finds by their position. So nothing
 * may move: they are overwritten with zeros, and get a type that no reader knows. The orientation is not among them.
 */
export function cleanAvif(picture: Buffer): Buffer {
  const clean = Buffer.from(picture)
  const boxes = boxesIn(clean, { start: 0, end: clean.length })
  for (const { kind, start, end } of boxes) if (!ofPicture.test(kind)) clean.subarray(start, end).fill(0)
  // Each track of a film has a table of its own.
  const film = boxes.find(({ kind }) => kind === 'moov')
  const tracks = film ? boxesIn(clean, film).slice(0, most.tables) : []
  const tables = [...boxes, ...tracks.flatMap((track) => boxesIn(clean, track))].filter(({ kind }) => kind === 'meta')
  const spans = tables.slice(0, most.tables).flatMap((table) => remarksIn(clean, table))
  for (const { start, end } of spans.slice(0, most.remarks)) clean.subarray(start, end).fill(0)
  return clean
}

function remarksIn(bytes: Buffer, table: Span): Span[] {
  const boxes = boxesIn(bytes, { start: table.start + 4, end: table.end })
  const [items, places, inline] = ['iinf', 'iloc', 'idat'].map((name) => boxes.find(({ kind }) => kind === name))
  return items && places ? spansOf(bytes, disownRemarks(bytes, items), places, inline) : []
}

/** Reads one number after the other. Beyond the end of the file, they are 0. */
function readerOf(bytes: Buffer, start: number) {
  const reader = {
    at: start,
    next: (size: number) => bytes.subarray(reader.at, (reader.at += size)).reduce((sum, byte) => sum * 256 + byte, 0),
  }
  return reader
}

/** Returns the boxes within a span, each with the span of its content. */
function boxesIn(bytes: Buffer, within: Span): (Span & { kind: string })[] {
  const boxes = []
  for (let at = within.start; at + 8 <= Math.min(within.end, bytes.length) && boxes.length < most.boxes;) {
    const size = bytes.readUInt32BE(at)
    const end = size < 8 ? within.end : at + size
    boxes.push({ kind: bytes.toString('latin1', at + 4, at + 8), start: at + 8, end })
    at = end
  }
  return boxes
}

/** Changes the type of the items with Exif or XMP, and returns their ids. */
function disownRemarks(bytes: Buffer, items: Span): Set<number> {
  const ids = new Set<number>()
  for (const { start } of boxesIn(bytes, { start: items.start + (bytes[items.start] ? 8 : 6), end: items.end })) {
    const reader = readerOf(bytes, start + 4)
    const id = reader.next(bytes[start] === 3 ? 4 : 2)
    const type = bytes.subarray(reader.at + 2, reader.at + 6)
    if (!['Exif', 'mime'].includes(type.toString('latin1'))) continue
    type.write('skip')
    ids.add(id)
  }
  return ids
}

/** Returns the spans of these items, which are in the file or in the box for inline data. */
function spansOf(bytes: Buffer, ids: Set<number>, places: Span, inline?: Span): Span[] {
  const reader = readerOf(bytes, places.start)
  const version = reader.next(4) >>> 24
  const sizes = reader.next(2)
  const size = { offset: sizes >> 12, length: (sizes >> 8) & 15, base: (sizes >> 4) & 15, index: version && sizes & 15 }
  const idSize = version < 2 ? 2 : 4
  const spans: Span[] = []
  for (let left = Math.min(reader.next(idSize), most.boxes); left > 0; left--) {
    const id = reader.next(idSize)
    const isInline = version > 0 && (reader.next(2) & 15) === 1
    reader.at += 2
    const base = reader.next(size.base) + (isInline && inline ? inline.start : 0)
    let pieces = reader.next(2)
    for (; pieces > 0 && ids.has(id) && spans.length < most.remarks; pieces--) {
      reader.at += size.index
      const start = base + reader.next(size.offset)
      spans.push({ start, end: start + reader.next(size.length) })
    }
    reader.at += pieces * (size.index + size.offset + size.length)
  }
  return spans
}
