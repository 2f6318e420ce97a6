// The egg that a head is. A spot on it is a way from its middle, [forward, up, right], of length 1.
import { add, dot, middle, unit } from './space.mjs'

/** Half of what it measures forwards, up and to the right. */
export const egg = [11.4, 13.2, 10.8]

/** By the degrees of turning right from the face, and of rising. */
export function spotAt(turn, rise) {
  const [across, up] = [Math.cos(rise * Math.PI / 180), Math.sin(rise * Math.PI / 180)]
  return [across * Math.cos(turn * Math.PI / 180), up, across * Math.sin(turn * Math.PI / 180)]
}

/** Where a point of the portraits lies, on an egg of this size. What is beside the face there lies at the ears. */
export function spotOf([x, y], size = 1) {
  const [right, up] = [(100 - x) / 40 / size, (85 - y) / 49 / size]
  const away = Math.hypot(right, up)
  return away < 1 ? [Math.sqrt(1 - away ** 2), up, right] : [0, up / away, right / away]
}

/** The spot that lies this many degrees further to the right. */
export function turnedRight([forward, up, right], degrees) {
  const [cos, sin] = [Math.cos(degrees * Math.PI / 180), Math.sin(degrees * Math.PI / 180)]
  return [cos * forward - sin * right, up, sin * forward + cos * right]
}

const arc = (from, to) => [0.2, 0.4, 0.6, 0.8, 1].map((share) => unit(middle(from, to, share)))

/**
 * What of a shape is not behind the rim, for whoever looks from this side. It is closed along the rim, past where most
 * of it lies.
 */
export function inSight(spots, side) {
  const heights = spots.map((spot) => dot(spot, side))
  const first = heights.findIndex((height, at) => height > 0 && heights.at(at - 1) <= 0)
  if (first < 0) return heights[0] > 0 ? spots : []
  const whole = spots.reduce((sum, spot) => add(sum, spot))
  const outermost = unit(add(whole, side, -dot(whole, side)))
  const kept = []
  for (let step = 0; step < spots.length; step++) {
    const at = (first + step) % spots.length
    const next = (at + 1) % spots.length
    const isSeen = heights[at] > 0
    if (isSeen) kept.push(spots[at])
    if (isSeen === heights[next] > 0) continue
    const edge = unit(middle(spots[at], spots[next], heights[at] / (heights[at] - heights[next])))
    kept.push(...(isSeen ? [edge] : [...arc(kept.at(-1), outermost), ...arc(outermost, edge)]))
  }
  return kept
}
