import { crc32, deflateSync } from 'node:zlib'

type Point = [x: number, y: number]

/** The strokes of Korvana's sign in a square of 64, each from point to point. The last is a dot. */
const strokes: [width: number, from: Point, to: Point][] = [
  [8, [20.5, 17.5], [20.5, 46.5]],
  [8, [44.5, 46.5], [32, 33]],
  [8, [32, 33], [38.5, 25.8]],
  [10.4, [45.5, 17.5], [45.5, 17.5]],
]

/** A picture in these two colours, as a PNG. It fills its square: phones cut the corners themselves. */
export function drawSign(size: number, ground: string, ink: string): Buffer {
  const [from, to] = [ground, ink].map((colour) => Buffer.from(colour.slice(1), 'hex')) as [Buffer, Buffer]
  const scale = 64 / size
  // Each row begins with a 0: its bytes are the colours themselves.
  const rows = Buffer.alloc(size * (1 + 3 * size))
  for (let row = 0; row < size; row++) {
    for (let column = 0; column < size; column++) {
      const inside = depth([(column + 0.5) * scale, (row + 0.5) * scale]) / scale
      const share = Math.min(Math.max(inside + 0.5, 0), 1)
      const colour = from.map((channel, index) => Math.round(channel + (to[index]! - channel) * share))
      rows.set(colour, row * (1 + 3 * size) + 1 + 3 * column)
    }
  }
  return png(size, rows)
}

/** How far a point lies within the sign; less than 0 outside. */
const depth = (point: Point) => Math.max(...strokes.map(([width, from, to]) => width / 2 - distance(point, from, to)))

function distance([x, y]: Point, [fromX, fromY]: Point, [toX, toY]: Point): number {
  const [width, height] = [toX - fromX, toY - fromY]
  const along = ((x - fromX) * width + (y - fromY) * height) / (width ** 2 + height ** 2 || 1)
  const share = Math.min(Math.max(along, 0), 1)
  return Math.hypot(x - fromX - share * width, y - fromY - share * height)
}

function png(size: number, rows: Buffer): Buffer {
  // Eight bits for each of red, green and blue.
  const header = Buffer.concat([number(size), number(size), Buffer.from([8, 2, 0, 0, 0])])
  const chunk = (kind: string, data: Buffer) => {
    const content = Buffer.concat([Buffer.from(kind), data])
    return Buffer.concat([number(data.length), content, number(crc32(content))])
  }
  const chunks = [chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))]
  return Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), ...chunks])
}

function number(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
