// Encodes frames of RGBA pixels as a looping GIF. After the first, a frame contains only the pixels that have changed.
const unchanged = 255
const channels = [0, 1, 2]

export function encodeGif(frames, width, height, delay) {
  const places = Array.from({ length: width * height }, (_, at) => at)
  // Six bits for each channel, since eyes see no finer shades.
  const shadeAt = (frame, at) => channels.reduce((shade, channel) => shade << 6 | frame[at * 4 + channel] >> 2, 0)
  const shades = frames.map((frame) => Uint32Array.from(places, (at) => shadeAt(frame, at)))
  const uses = new Map()
  for (const shade of shades.flatMap((each) => [...each])) uses.set(shade, (uses.get(shade) ?? 0) + 1)
  const groups = grouped([...uses.keys()].map((shade) => [shade >> 12, shade >> 6 & 63, shade & 63, shade]))
  const groupOf = new Map(groups.flatMap((group, index) => group.map(([, , , shade]) => [shade, index])))
  const indexed = shades.map((each, frame) => Uint8Array.from(places, (at) =>
    each[at] === shades[frame - 1]?.[at] ? unchanged : groupOf.get(each[at])))

  const table = new Uint8Array(256 * 3)
  for (const [index, group] of groups.entries()) {
    const weights = group.map(([, , , shade]) => uses.get(shade))
    const total = weights.reduce((sum, weight) => sum + weight)
    const mean = (channel) => group.reduce((sum, colour, at) => sum + colour[channel] * weights[at], 0) / total
    table.set(channels.map((channel) => Math.round(mean(channel) * 255 / 63)), index * 3)
  }

  const short = (value) => [value & 255, value >> 8]
  const loop = [0x21, 0xff, 11, ...Buffer.from('NETSCAPE2.0'), 3, 1, 0, 0, 0]
  return Buffer.concat([
    Buffer.from('GIF89a'),
    Buffer.from([...short(width), ...short(height), 0xf7, 0, 0]),
    table,
    Buffer.from(loop),
    ...indexed.flatMap((pixels) => [
      Buffer.from([0x21, 0xf9, 4, 5, ...short(Math.round(delay / 10)), unchanged, 0]),
      Buffer.from([0x2c, 0, 0, 0, 0, ...short(width), ...short(height), 0, 8]),
      blocks(compress(pixels)),
    ]),
    Buffer.from([0x3b]),
  ])
}

/** Divides the colours into as many groups as the table has places, by halving the widest group again and again. */
function grouped(colours) {
  const measured = (group) => {
    const widths = channels.map((channel) => {
      const values = group.map((colour) => colour[channel])
      return Math.max(...values) - Math.min(...values)
    })
    const width = Math.max(...widths)
    return { group, width, channel: widths.indexOf(width) }
  }
  const groups = [measured(colours)]
  while (groups.length < unchanged) {
    const widest = groups.reduce((first, second) => (second.width > first.width ? second : first))
    if (!widest.width) break
    const { group, channel } = widest
    const sorted = group.toSorted((first, second) => first[channel] - second[channel])
    const half = sorted.length >> 1
    groups.splice(groups.indexOf(widest), 1, measured(sorted.slice(0, half)), measured(sorted.slice(half)))
  }
  return groups.map(({ group }) => group)
}

/** GIF's variant of LZW compression: codes grow from 9 to 12 bits, then the table starts again. */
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
