import { crc32, deflateSync } from 'node:zlib'

type Point = [x: number, y: number]

/** The strokes of Korvana's logo in a square of 64 by 64, each from one point to another. The last one is a dot. */
const strokes: [width: number, from: Point, to: Point][] = [
  [8, [20.5, 17.5], [20.5, 46.5]],
  [8, [44.5, 46.5], [32, 33]],
  [8, [32, 33], [38.5, 25.8]],
  [10.4, [45.5, 17.5], [45.5, 17.5]],
]

/** Pixels of a picture's width and height. */
export const signSize = 256
/** Shades from the colour of the background to that of the logo. */
const shades = 256

/**
 * Returns the logo in these two colours, as a PNG. It fills the square, since phones cut the corners themselves.
 * Anybody can request any number of pictures, so all share their pixels, and only the palette is new.
 */
export function drawAppIcon(ground: string, ink: string): Buffer {
  const [from, to] = [ground, ink].map((colour) => Buffer.from(colour.slice(1), 'hex')) as [Buffer, Buffer]
  const palette = Array.from({ length: shades }, (_, shade) =>
    [...from].map((channel, index) => Math.round(channel + (to[index]! - channel) * shade / (shades - 1))))
  return png(Buffer.from(palette.flat()), (pixels ??= deflateSync(drawnRows())))
}

let pixels: Buffer | undefined

/** Returns the pixels in rows. Each row begins with a 0, which in a PNG means that its bytes are not filtered. */
function drawnRows(): Buffer {
  const scale = 64 / signSize
  const rows = Buffer.alloc(signSize * (1 + signSize))
  for (let row = 0; row < signSize; row++) {
    for (let column = 0; column < signSize; column++) {
      const inside = depth([(column + 0.5) * scale, (row + 0.5) * scale]) / scale
      const share = Math.min(Math.max(inside + 0.5, 0), 1)
      rows[row * (1 + signSize) + 1 + column] = Math.round(share * (shades - 1))
    }
  }
  return rows
}

/** Returns how far a point lies within the logo. It is negative outside. */
const depth = (point: Point) => Math.max(...strokes.map(([width, from, to]) => width / 2 - distance(point, from, to)))

function distance([x, y]: Point, [fromX, fromY]: Point, [toX, toY]: Point): number {
  const [width, height] = [toX - fromX, toY - fromY]
  const along = ((x - fromX) * width + (y - fromY) * height) / (width ** 2 + height ** 2 || 1)
  const share = Math.min(Math.max(along, 0), 1)
  return Math.hypot(x - fromX - share * width, y - fromY - share * height)
}

function png(palette: Buffer, packedRows: Buffer): Buffer {
  // Eight bits for each pixel, with the number of a colour in the palette.
  const header = Buffer.concat([number(signSize), number(signSize), Buffer.from([8, 3, 0, 0, 0])])
  const chunk = (kind: string, data: Buffer) => {
    const content = Buffer.concat([Buffer.from(kind), data])
    return Buffer.concat([number(data.length), content, number(crc32(content))])
  }
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header), chunk('PLTE', palette), chunk('IDAT', packedRows), chunk('IEND', Buffer.alloc(0)),
  ])
}

function number(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
