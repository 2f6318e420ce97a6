import { add, disc, middle } from '../people/space.mjs'

/** The parts that all tools are made of. */

export const tones = {
  iron: '#2b323a', steel: '#a3adb8', frame: '#5a6572', pad: '#66717f', light: '#8d98a5', band: '#e8505b',
}

export const ball = (centre, radius, fill, order = 0) => ({ fill, balls: [[centre, radius]], order })
export const rod = (from, to, radius = 1.6, fill = tones.frame, order = 0) =>
  ({ fill, balls: [[from, radius], [to, radius]], order })
export const corners = (fill, points, order = 0) => ({ fill, balls: points.map((corner) => [corner, 0]), order })

/** A rod in pieces, each of which may pass before or behind a part of the body. */
export const pieces = (from, to, radius, fill, order, count = 8) => Array.from({ length: count }, (_, at) =>
  rod(middle(from, to, at / count), middle(from, to, (at + 1) / count), radius, fill, order))

/** A disc with its thickness, and whichever of its faces is seen. */
export function plate(centre, axis, radius, thickness) {
  const faces = [-1, 1].map((side) =>
    ({ looks: add([0, 0, 0], axis, side), end: add(centre, axis, side * thickness / 2) }))
  return [
    { ...corners(tones.iron, faces.flatMap(({ end }) => disc(end, axis, radius)), 0.5), edge: true },
    ...faces.flatMap(({ looks, end }) => [
      { ...corners('#56616d', disc(end, axis, radius * 0.8), 0.6), looks },
      { ...corners(tones.steel, disc(end, axis, radius * 0.2), 0.7), looks },
    ]),
  ]
}
