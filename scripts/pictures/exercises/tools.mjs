import { add, cross, middle, minus, unit } from '../people/space.mjs'
import { rod, soft } from '../photos/scene.mjs'
import { plate, tones, welded } from './shapes.mjs'

/** Equipment that people hold or wear. Each tool is a function, which returns its things for a person's joints. */

export const across = ({ right, left }) => unit(minus(right.hand, left.hand))

export const hands = ({ right, left }) => middle(right.hand, left.hand)
export const rightHand = ({ right }) => right.hand
export const leftHand = ({ left }) => left.hand

/** A barbell through both hands, or with its middle at `at`. */
export const barbell = ({ length = 62, radius = 17, at } = {}) => (joints) => {
  const axis = at ? joints.chest[2] : across(joints)
  const centre = at ? at(joints) : hands(joints)
  return [
    rod(tones.steel, add(centre, axis, -length), add(centre, axis, length), 1.5),
    ...[1, -1].flatMap((side) => plate(add(centre, axis, side * (length - 7)), axis, radius, 5)),
  ]
}

/** A dumbbell in each hand. `along` is the direction of the right one's handle. */
export const dumbbells = ({ along = [1, 0, 0], hands = ['right', 'left'], size = 1 } = {}) => (joints) =>
  hands.flatMap((name) => dumbbell(
    joints[name].hand, unit([along[0], along[1], along[2] * (name === 'right' ? 1 : -1)]), size))

const dumbbell = (centre, axis, size = 1) => [
  rod(tones.steel, add(centre, axis, -7), add(centre, axis, 7), 1.6),
  ...[1, -1].flatMap((side) => plate(add(centre, axis, side * 8.5 * size), axis, 6.4 * size, 6 * size)),
]

/** One dumbbell for both hands. */
export const oneDumbbell = ({ along = [0, 1, 0], away = [0, 0, 0] } = {}) => (joints) =>
  dumbbell(add(hands(joints), away), unit(along), 1.15)

/** A kettlebell, which hangs from one hand or from both, in line with the forearm. */
export const kettlebell = ({ hand, hangs } = {}) => ({ right, left }) => {
  const held = hand ? { right, left }[hand].hand : middle(right.hand, left.hand)
  const elbow = hand ? { right, left }[hand].elbow : middle(right.elbow, left.elbow)
  const down = unit(hangs ?? minus(held, elbow))
  const aside = unit(cross(down, Math.abs(down[2]) > 0.8 ? [1, 0, 0] : [0, 0, 1]))
  const bell = add(held, down, 14)
  const [one, other] = [5, -5].map((away) => add(held, aside, away))
  const [low, lower] = [6, -6].map((away) => add(add(bell, aside, away), down, -4))
  return [welded(tones.iron, 1.7, [one, low], [other, lower], [one, other]), soft(tones.accent, [bell, 9.5])]
}

/** A band through these points. Each is a place, or a function that returns one for the joints. */
export const band = (...through) => cord(through, 1.3, tones.accent)
export const cable = (...through) => cord(through, 0.8, tones.iron)
const cord = (through, radius, colour) => (joints) => {
  const points = through.map((where) => (typeof where === 'function' ? where(joints) : where))
  return [chain(colour, radius, points)]
}
const chain = (colour, radius, points) =>
  welded(colour, radius, ...points.slice(1).map((to, at) => [points[at], to]))

/** A loop band around both legs. */
export const loop = (share = 0.8) => ({ right, left }) => {
  const [one, other] = [right, left].map(({ joint, knee }) => middle(joint, knee, share))
  const aside = unit(minus(one, other))
  const ahead = unit(cross(unit(minus(right.knee, right.joint)), aside))
  const corners = [[one, 1], [one, -1], [other, -1], [other, 1]].map(([point, side], at) =>
    add(add(point, aside, at < 2 ? 5 : -5), ahead, side * 8.8))
  return [chain(tones.accent, 1.9, [...corners, corners[0]])]
}

/** A skipping rope with its middle at this height. */
export const rope = (height) => ({ right, left }) => {
  const [centre, half] = [middle(right.hand, left.hand), minus(right.hand, left.hand).map((value) => value / 2)]
  const at = (angle) => {
    const [aside, away] = [Math.cos(angle) * (1 + 0.35 * Math.sin(angle)), Math.sin(angle)]
    return add(add(centre, half, aside), [0, height - centre[1], 0], away)
  }
  return [chain(tones.accent, 1, Array.from({ length: 25 }, (_, part) => at(part * Math.PI / 24)))]
}

/** A wheel on the floor with a handle for both hands, or a machine's wheel at `at`. */
export const wheel = ({ at, radius = 11 } = {}) => ({ right, left }) => [
  ...plate(at ?? middle(right.hand, left.hand), [0, 0, 1], radius, 5),
  ...(at ? [] : [rod(tones.steel, add(right.hand, [0, 0, 4]), add(left.hand, [0, 0, -4]), 1.6)]),
]
