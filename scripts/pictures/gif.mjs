// A looping GIF from frames of RGBA pixels, for flat drawings: colours are taken in steps of 32 a channel.
const steps = 8
const shade = (value) => Math.round(value / 255 * (steps - 1))

export function encodeGif(frames, width, height, delay) {
  const colours = new Map()
  const indexed = frames.map((frame) => Uint8Array.from({ length: width * height }, (_, at) => {
    const [red, green, blue] = [0, 1, 2].map((channel) => shade(frame[at * 4 + channel]))
    const colour = (red * steps + green) * steps + blue
    if (!colours.has(colour)) colours.set(colour, colours.size)
    return Math.min(colours.get(colour), 255)
  }))

  const table = new Uint8Array(256 * 3)
  for (const [colour, index] of colours) {
    if (index > 255) continue
    const channels = [Math.floor(colour / steps ** 2), Math.floor(colour / steps) % steps, colour % steps]
    table.set(channels.map((value) => Math.round(value * 255 / (steps - 1))), index * 3)
  }

  const short = (value) => [value & 255, value >> 8]
  const loop = [0x21, 0xff, 11, ...Buffer.from('NETSCAPE2.0'), 3, 1, 0, 0, 0]
  return Buffer.concat([
    Buffer.from('GIF89a'),
    Buffer.from([...short(width), ...short(height), 0xf7, 0, 0]),
    table,
    Buffer.from(loop),
    ...indexed.flatMap((pixels) => [
      Buffer.from([0x21, 0xf9, 4, 0, ...short(Math.round(delay / 10)), 0, 0]),
      Buffer.from([0x2c, 0, 0, 0, 0, ...short(width), ...short(height), 0, 8]),
      blocks(compress(pixels)),
    ]),
    Buffer.from([0x3b]),
  ])
}

/** The format's own LZW: codes grow from 9 to 12 bits, then the table starts again. */
function compress(pixels) {
  const clear = 256
  const end = 257
  const bytes = []
  let [buffer, held, size, next] = [0, 0, 9, 258]
  let known = new Map()

  const write = (code) => {
    buffer |= code << held
    held += size
    while (held >= 8) {
      bytes.push(buffer & 255)
      buffer >>= 8
      held -= 8
    }
  }

  write(clear)
  let current = pixels[0]
  for (const pixel of pixels.subarray(1)) {
    const key = current << 8 | pixel
    if (known.has(key)) {
      current = known.get(key)
      continue
    }
    write(current)
    if (next < 4096) {
      known.set(key, next)
      if (next === 1 << size) size++
      next++
    } else {
      write(clear)
      known = new Map()
      size = 9
      next = 258
    }
    current = pixel
  }
  write(current)
  write(end)
  if (held) bytes.push(buffer & 255)
  return bytes
}

function blocks(bytes) {
  const parts = []
  for (let at = 0; at < bytes.length; at += 255) {
    const part = bytes.slice(at, at + 255)
    parts.push(part.length, ...part)
  }
  return Buffer.from([...parts, 0])
}
