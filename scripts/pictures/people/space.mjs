// Points are [forward, up, right] in centimetres, seen from the person who stands at the origin.

export const add = (a, b, times = 1) => a.map((value, at) => value + times * b[at])
export const minus = (a, b) => add(a, b, -1)
export const middle = (a, b, share = 0.5) => add(a, minus(b, a), share)
export const dot = (a, b) => a.reduce((sum, value, at) => sum + value * b[at], 0)
export const distance = (a, b) => Math.hypot(...minus(a, b))
export const unit = (a) => a.map((value) => value / (Math.hypot(...a) || 1))
export const cross = ([a, b, c], [x, y, z]) => [b * z - c * y, c * x - a * z, a * y - b * x]

/** Turns one axis towards another by degrees, and returns both. */
export function turned(from, to, degrees) {
  const [cos, sin] = [Math.cos(degrees * Math.PI / 180), Math.sin(degrees * Math.PI / 180)]
  return [from.map((value, at) => cos * value + sin * to[at]), to.map((value, at) => cos * value - sin * from[at])]
}

/** Returns where an arm or leg bends and ends when it reaches for a point, and by how much it misses that. */
export function reaching(root, target, [first, second], towards) {
  const way = minus(target, root)
  const far = Math.max(Math.abs(first - second) + 0.1, Math.min(Math.hypot(...way), first + second - 0.1))
  const along = unit(way)
  const aside = unit(minus(towards, along.map((value) => value * dot(towards, along))))
  const before = (first ** 2 - second ** 2 + far ** 2) / (2 * far)
  const bend = add(add(root, along, before), aside, Math.sqrt(Math.max(0, first ** 2 - before ** 2)))
  return { bend, end: add(root, along, far), missed: Math.hypot(...way) - far }
}

/** Returns the direction to the viewer: 0 degrees is the side, 90 the front, -90 the back. `above` raises the view. */
export function viewpoint(degrees, above = 11) {
  const [forward, aside] = [Math.sin(degrees * Math.PI / 180), Math.cos(degrees * Math.PI / 180)]
  const [sink, rise] = [Math.sin(above * Math.PI / 180), Math.cos(above * Math.PI / 180)]
  return [forward * rise, sink, aside * rise]
}
