import { soleOf } from '../people/body.mjs'
import { add, middle, minus, unit } from '../people/space.mjs'
import { ball, corners, pieces, rod, tones } from './shapes.mjs'
import { across, hands } from './tools.mjs'

/** What stands on the floor. It is drawn behind whoever trains on it, but for what moves with them. */

/** A block with its visible sides. */
export function box([x, y, z], [a, b, c], fill = [tones.light, tones.pad, '#545f6b'], order = -400) {
  const side = (looks, tone, points, at) => ({ ...corners(tone, points, order + at * 0.01), looks })
  return [
    side([0, 1, 0], fill[0], [[x, b, z], [a, b, z], [a, b, c], [x, b, c]], 2),
    side([0, 0, 1], fill[1], [[x, y, c], [a, y, c], [a, b, c], [x, b, c]], 1),
    side([0, 0, -1], fill[1], [[x, y, z], [a, y, z], [a, b, z], [x, b, z]], 1),
    side([1, 0, 0], fill[2], [[a, y, z], [a, b, z], [a, b, c], [a, y, c]], 1),
    side([-1, 0, 0], fill[2], [[x, y, z], [x, b, z], [x, b, c], [x, y, c]], 1),
  ]
}

export const block = (from, to, fill, order) => () => box(from, to, fill, order)
export const wooden = ['#ecc08b', '#d9a05f', '#c58c4c']
export const walls = ['#e8ecef', '#c3cbd3', '#d5dbe1']

/** A padded board between two points of the side view. */
export const pad = (from, to, { width = 13, thick = 3, order = -300, fill = tones.pad } = {}) => () => {
  const edges = [-1, 1].map((side) => [from, to].map(([x, y]) => [x, y, side * width]))
  return [
    { fill: '#4c5662', balls: edges.flat().map((corner) => [corner, thick]), order },
    { fill, balls: edges[1].map((corner) => [corner, thick]), order: order + 0.1 },
  ]
}

/** A flat bench along the side view, with its feet. */
export const bench = (from = -60, to = 45, height = 42) => () => [
  ...[from + 14, to - 14].flatMap((x) => [
    rod([x, 1.5, -13], [x, height - 6, -6], 1.9, tones.frame, -402),
    rod([x, 1.5, 13], [x, height - 6, 6], 1.9, tones.frame, -401),
  ]),
  ...pad([from, height - 3.5], [to, height - 3.5])(),
]

/** A bench that stands across, with its near side at `x`. */
export const crossBench = (x, { height = 42, depth = 28, half = 44 } = {}) => () => [
  ...[-half + 10, half - 10].flatMap((z) => [x + 5, x + depth - 5].map((foot) =>
    rod([foot, 1.5, z], [foot, height - 6, z], 1.9, tones.frame, -402))),
  ...box([x, height - 9, -half], [x + depth, height, half]),
]

/** Whatever somebody sits on and leans against. */
export const seat = ({ back = true, base = true, saddle = true } = {}) => ({ seat: [x, y], top, chest, pelvis }) => {
  const behind = (point, axes, up, away) => add(add(point, axes[1], up), axes[0], away)
  const [low, high] = [behind([x, y, 0], pelvis, 10, -14.5), behind(top, chest, 8, -15.5)]
  return [
    ...(base ? [
      rod([x - 16, 2, 0], [x + 26, 2, 0], 2.2, tones.frame, -403),
      rod([x + 4, 2, 0], [x + 4, y - 16, 0], 2.6, tones.frame, -402),
      ...(back ? [rod([x - 8, y - 17, 0], middle(low, high, 0.5), 2.4, tones.frame, -402)] : []),
    ] : []),
    ...(saddle ? pad([x - 9, y - 15], [x + 24, y - 15])() : []),
    ...(back ? pad(low, high)() : []),
  ]
}

/** A frame of rods, as machines have it. */
export const rods = (list, { fill = tones.frame, order = -400 } = {}) => () =>
  list.map(([from, to]) => rod(from, to, 2.2, fill, order))

/** The arms of a machine, from their axle to both hands. */
export const levers = ([x, y, z]) => ({ right, left }) => [[right, 1], [left, -1]].flatMap(
  ([{ hand }, sign]) => [
    { ...rod([x, y, sign * z], add(hand, [0, 0, sign * 6]), 2), at: add(hand, [0, 0, sign * 2]) },
    rod(add(hand, [0, 0, sign * 6]), add(hand, [0, 0, sign * -5]), 1.9, tones.pad, 1.5),
  ])

/** The same for arms that hang from above and swing together. */
export const swingingArms = ([x, y, z]) => ({ right, left }) => [[right, 1], [left, -1]].flatMap(([{ hand }, sign]) => {
  const above = [hand[0], y, hand[2]]
  return [
    rod([x, y, sign * z], above, 2, tones.frame, -30),
    { ...rod(above, add(hand, [0, -6, 0]), 2, tones.frame), at: add(hand, [1, 0, 0]) },
  ]
})

/** A padded roller across both legs, before or behind the ankles, or on the knees. */
export const roller = (away, part = 'ankle') => ({ right, left }) => {
  const [a, b] = [right, left].map((side) => part === 'ankle'
    ? add(add(side.ankle, side.foot, away), side.shin, -5) : add(side[part], [0, away, 0]))
  return [{ fill: tones.pad, balls: [[add(a, [0, 0, 8]), 5], [add(b, [0, 0, -8]), 5]], order: 9 }]
}

/** Cushions beside the knees, within (-1) or without (1). */
export const kneePads = (side) => ({ right, left }) => [[right, 1], [left, -1]].map(([{ joint, knee }, sign]) => ({
  fill: tones.pad, order: 9,
  balls: [middle(joint, knee, 0.7), middle(joint, knee, 1)].map((point) => [add(point, [0, 0, sign * side * 11]), 4.5]),
}))

/** A board under both feet. */
export const footBoard = (half) => ({ right, left }) => {
  const edges = [[right, 12], [left, -12]].flatMap(([side, aside]) => {
    const centre = add(add(add(side.ankle, soleOf(side), 11), side.foot, 6), [0, 0, aside])
    return [half, -half].map((length) => add(centre, side.foot, length))
  })
  return [{ fill: tones.light, balls: edges.map((edge) => [edge, 2]), order: -300 }]
}

/** The tower of a pulley, with its weights, and the cable to whoever pulls it. It stands `arm` beyond the wheel. */
export const pulley = ([x, y, z = 0], { to = hands, grip = 'bar', height = 200, arm = 9, aside = false } = {}) =>
  (joints) => {
    const held = to(joints)
    const [a, b] = aside ? [x, z + Math.sign(z) * arm] : [x + Math.sign(x - joints.seat[0]) * arm, z]
    const order = -600
    return [
      ...box([a - 11, 0, b - 11], [a + 11, 5, b + 11], undefined, order),
      rod([a, 4, b - 8], [a, height, b - 8], 2, tones.frame, order + 1),
      ...box([a - 5, 8, b - 6], [a + 5, 66, b + 6], undefined, order + 2),
      rod([a, 4, b + 8], [a, height, b + 8], 2, tones.frame, order + 3),
      rod([a, height, b - 8], [a, height, b + 8], 2, tones.frame, order + 4),
      rod([a, y, b], [x, y, z], 2.2, tones.frame, order + 5),
      ball([x, y, z], 4, tones.steel, order + 6),
      { ...rod([x, y, z], held, 0.8, tones.iron, 1.4), at: held },
      ...handles[grip](joints, held, [x, y, z]),
    ]
  }
const handles = {
  bar(joints) {
    const axis = across(joints)
    return pieces(add(joints.left.hand, axis, -9), add(joints.right.hand, axis, 9), 1.5, tones.steel, 1.5)
  },
  rope: ({ right, left }, _, from) => [right, left].map(({ hand }) =>
    rod(add(middle(right.hand, left.hand), unit(minus(from, hand)), 9), hand, 1.4, tones.iron, 1.5)),
  short: ({ right, left }) => [rod(add(left.hand, [0, 0, -4]), add(right.hand, [0, 0, 4]), 1.8, tones.steel, 1.5)],
  one: () => [],
}

/** A bar to hang from. */
export const highBar = (height = 212, { z = 62, x = 0 } = {}) => () => [
  rod([x, 0, -z], [x, height, -z], 2.4, tones.frame, -500), rod([x, 0, z], [x, height, z], 2.4, tones.frame, -499),
  ...pieces([x, height, -z], [x, height, z], 1.8, tones.frame, 1.5, 12),
]
