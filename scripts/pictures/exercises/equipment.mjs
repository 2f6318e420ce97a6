import { soleOf } from '../people/body.mjs'
import { add, middle, minus, unit } from '../people/space.mjs'
import { board, disc, rod } from '../photos/scene.mjs'
import { between, tones, welded } from './shapes.mjs'
import { across, hands } from './tools.mjs'

/** Equipment that stands on the floor. */

export const block = (from, to, colour = tones.pad) => () => [between(colour, from, to)]
export const wooden = tones.wood
export const walls = tones.frame

/** A padded board between two points of the side view. */
export const pad = ([x, y], [a, b], { width = 13, thick = 3, colour = tones.pad } = {}) => () =>
  [board(colour, [x, y, 0], [a, b, 0], width, thick)]

/** A machine's frame of rods. */
export const rods = (list, { colour = tones.frame } = {}) => () => [welded(colour, 2.2, ...list)]

const pairs = [-1, 1]

/** A flat bench along the side view, with its feet. */
export const bench = (from = -60, to = 45, height = 42) => () => [
  welded(tones.frame, 1.9, ...[from + 14, to - 14].flatMap((x) =>
    pairs.map((side) => [[x, 1.9, side * 13], [x, height - 6, side * 6]]))),
  ...pad([from, height - 3.5], [to, height - 3.5])(),
]

/** A bench that stands across, with its near side at `x`. */
export const crossBench = (x, { height = 42, depth = 28, half = 44 } = {}) => () => [
  welded(tones.frame, 1.9, ...pairs.flatMap((side) => [x + 5, x + depth - 5].map((foot) =>
    [[foot, 1.9, side * (half - 10)], [foot, height - 6, side * (half - 10)]]))),
  between(tones.pad, [x, height - 9, -half], [x + depth, height, half], 3),
]

/** A seat with a backrest, placed under and behind the person. */
export const seat = ({ back = true, base = true, saddle = true } = {}) => ({ seat: [x, y], top, chest, pelvis }) => {
  const behind = (point, axes, up, away) => add(add(point, axes[1], up), axes[0], away)
  const [low, high] = [behind([x, y, 0], pelvis, 10, -14.5), behind(top, chest, 8, -15.5)]
  const frame = [
    [[x - 16, 2.4, 0], [x + 26, 2.4, 0]], [[x + 4, 2.4, 0], [x + 4, y - 16, 0]],
    ...(back ? [[[x - 8, y - 17, 0], middle(low, high, 0.5)]] : []),
  ]
  return [
    ...(base ? [welded(tones.frame, 2.4, ...frame)] : []),
    ...(saddle ? pad([x - 9, y - 15], [x + 24, y - 15])() : []),
    ...(back ? pad(low, high)() : []),
  ]
}

/** The arms of a machine, from their axle to both hands. */
export const levers = ([x, y, z]) => ({ right, left }) => [[right, 1], [left, -1]].flatMap(([{ hand }, sign]) => [
  rod(tones.frame, [x, y, sign * z], add(hand, [0, 0, sign * 6]), 2),
  rod(tones.pad, add(hand, [0, 0, sign * 6]), add(hand, [0, 0, sign * -5]), 1.9),
])

/** Like `levers`, for arms that hang from above and swing together. */
export const swingingArms = ([x, y, z]) => ({ right, left }) => [[right, 1], [left, -1]].map(([{ hand }, sign]) => {
  const above = [hand[0], y, hand[2]]
  return welded(tones.frame, 2, [[x, y, sign * z], above], [above, add(hand, [0, -6, 0])])
})

/** A padded roller across both legs, before or behind the ankles, or on the knees. */
export const roller = (away, part = 'ankle') => ({ right, left }) => {
  const [a, b] = [right, left].map((side) => part === 'ankle'
    ? add(add(side.ankle, side.foot, away), side.shin, -5) : add(side[part], [0, away, 0]))
  return [rod(tones.pad, add(a, [0, 0, 8]), add(b, [0, 0, -8]), 5)]
}

/** Cushions at the knees, on the inner (-1) or the outer side (1). */
export const kneePads = (side) => ({ right, left }) => [[right, 1], [left, -1]].map(([{ joint, knee }, sign]) =>
  rod(tones.pad, ...[0.7, 1].map((share) => add(middle(joint, knee, share), [0, 0, sign * side * 11])), 4.5))

/** A board under both feet. */
export const footBoard = (half) => ({ right, left }) => {
  const [one, other] = [right, left].map((side) => add(add(side.ankle, soleOf(side), 11), side.foot, 6))
  const centre = middle(one, other)
  const width = 12 + Math.abs(one[2] - other[2]) / 2
  return [board(tones.frame, add(centre, right.foot, -half), add(centre, right.foot, half), width, 2)]
}

/** The tower of a pulley, with its weights and the cable to the hands. It stands `arm` centimetres behind the wheel. */
export const pulley = ([x, y, z = 0], { to = hands, grip = 'bar', height = 200, arm = 9, aside = false } = {}) =>
  (joints) => {
    const held = to(joints)
    const [a, b] = aside ? [x, z + Math.sign(z) * arm] : [x + Math.sign(x - joints.seat[0]) * arm, z]
    const posts = pairs.map((side) => [[a, 4, b + 8 * side], [a, height, b + 8 * side]])
    return [
      between(tones.frame, [a - 11, 0, b - 11], [a + 11, 5, b + 11]),
      welded(tones.frame, 2, ...posts, posts.map(([, top]) => top), [[a, y, b], [x, y, z]]),
      between(tones.pad, [a - 5, 8, b - 6], [a + 5, 66, b + 6]),
      disc(tones.steel, [x, y, z - 1.5], [x, y, z + 1.5], 4),
      rod(tones.iron, [x, y, z], held, 0.8),
      ...handles[grip](joints, held, [x, y, z]),
    ]
  }
const handles = {
  bar(joints) {
    const axis = across(joints)
    return [rod(tones.steel, add(joints.left.hand, axis, -9), add(joints.right.hand, axis, 9), 1.5)]
  },
  rope: ({ right, left }, _, from) => [right, left].map(({ hand }) =>
    rod(tones.iron, add(middle(right.hand, left.hand), unit(minus(from, hand)), 9), hand, 1.4)),
  short: ({ right, left }) => [rod(tones.steel, add(left.hand, [0, 0, -4]), add(right.hand, [0, 0, 4]), 1.8)],
  one: () => [],
}

/** A pull-up bar. */
export const highBar = (height = 212, { z = 62, x = 0 } = {}) => () => [
  welded(tones.frame, 2.2, ...pairs.map((side) => [[x, 2, side * z], [x, height, side * z]]),
    pairs.map((side) => [x, height, side * z])),
]
