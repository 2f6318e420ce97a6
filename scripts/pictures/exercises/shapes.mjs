import { add, middle } from '../people/space.mjs'
import { box, disc, thing } from '../photos/scene.mjs'

/** The parts that all tools are made of. Points are [forward, up, right], as in a pose. */

export const tones = {
  iron: '#2b323a', steel: '#b3bcc6', frame: '#e9e4da', pad: '#3c4a52', wood: '#dba974', accent: '#e8505b',
}

/** Rods of one colour through pairs of points, welded together where they meet. */
export const welded = (colour, radius, ...pairs) =>
  thing('round', colour, pairs.map((ends) => ends.map((end) => [end, radius])))

/** A block between two opposite corners. */
export const between = (colour, low, high, rounding = 1.2) =>
  box(colour, middle(low, high), high.map((value, axis) => value - low[axis]), rounding)

/** A weight plate, with a smaller coloured plate on both sides. */
export const plate = (centre, axis, radius, thickness) => [[1, 1, tones.iron], [0.62, 1.25, tones.accent]]
  .map(([share, thicker, colour]) => {
    const half = thickness * thicker / 2
    return disc(colour, add(centre, axis, -half), add(centre, axis, half), radius * share)
  })
