import { path } from './draw.mjs'
import { add, cross, middle, minus, unit } from './space.mjs'

const angles = Array.from({ length: 15 }, (_, at) => (at - 7) * 11.5 * Math.PI / 180)

/** What a tape shows in front, as it goes round the way from one joint to the next. */
function tape({ from, to, at = 0.5, wide, forward }, view) {
  const along = unit(minus(to, from))
  const aside = unit(cross(along, forward))
  const ahead = cross(aside, along)
  const centre = middle(from, to, at)
  return path(angles.map((angle) =>
    view.flat(add(add(centre, aside, wide * Math.sin(angle)), ahead, 1.3 * wide * Math.cos(angle)))), '')
}

/** Where the girths of somebody are taken who stands: those of the arm and the leg on the left. */
export function tapes(body, view) {
  const { seat, waist, top, skull, chest: [forward], build, weight, left } = body
  const { shoulder, elbow, hand, joint, knee, ankle } = left
  const lines = [
    { from: top, to: skull, at: 0.42, wide: 5.6 },
    { from: top, to: waist, at: 0.12, wide: build.shoulders + 7.4 },
    { from: top, to: waist, at: 0.46, wide: build.chest + 6.2 },
    { from: waist, to: seat, at: 0, wide: build.waist + 10 + 2 * weight },
    { from: waist, to: seat, at: 1, wide: build.hips + 12 + weight },
    { from: shoulder, to: elbow, at: 0.7, wide: 6.2 + weight },
    { from: elbow, to: hand, at: 0.22, wide: 5.4 + weight },
    { from: joint, to: knee, at: 0.72, wide: 8.4 + weight },
    { from: knee, to: ankle, at: 0.32, wide: 7 + weight },
  ]
  const drawn = lines.map((line) => tape({ ...line, forward }, view)).join('')
  return `<path d="${drawn}" fill="none" stroke="#fb9220" stroke-width="1.9" stroke-linecap="round"/>`
}
