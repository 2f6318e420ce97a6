import { add, cross, middle, minus, unit } from '../people/space.mjs'
import { ball, pieces, plate, rod, tones } from './shapes.mjs'

/** What people hold or wear. Each tool gives its parts, from the joints of whoever trains with it. */

export const across = ({ right, left }) => unit(minus(right.hand, left.hand))

export const hands = ({ right, left }) => middle(right.hand, left.hand)
export const rightHand = ({ right }) => right.hand
export const leftHand = ({ left }) => left.hand

/** A bar through both hands, or where `at` puts its middle. */
export const barbell = ({ length = 62, radius = 17, at } = {}) => (joints) => {
  const axis = at ? joints.chest[2] : across(joints)
  const centre = at ? at(joints) : middle(joints.right.hand, joints.left.hand)
  const [right, left] = [1, -1].map((side) => add(centre, axis, side * (length - 7)))
  return [
    ...pieces(left, right, 1.3, tones.steel, 1.5, 12),
    ...[right, left].flatMap((end) => plate(end, axis, radius, 5)),
  ]
}

/** One in each hand. `along` is the way of the handle, for the right hand. */
export const dumbbells = ({ along = [1, 0, 0], hands = ['right', 'left'], size = 1 } = {}) => (joints) =>
  hands.flatMap((name) => dumbbell(
    joints[name].hand, unit([along[0], along[1], along[2] * (name === 'right' ? 1 : -1)]), size))

function dumbbell(centre, axis, size = 1) {
  return [
    rod(add(centre, axis, -7), add(centre, axis, 7), 1.6, tones.steel, 1.5),
    ...[1, -1].flatMap((side) => plate(add(centre, axis, side * 8.5 * size), axis, 6.4 * size, 6 * size)),
  ]
}

/** One for both hands. */
export const oneDumbbell = ({ along = [0, 1, 0], away = [0, 0, 0] } = {}) => (joints) =>
  dumbbell(add(middle(joints.right.hand, joints.left.hand), away), unit(along), 1.15)

/** Hangs from a hand or from both, along the forearm. */
export const kettlebell = ({ hand, hangs } = {}) => ({ right, left }) => {
  const held = hand ? { right, left }[hand].hand : middle(right.hand, left.hand)
  const elbow = hand ? { right, left }[hand].elbow : middle(right.elbow, left.elbow)
  const down = unit(hangs ?? minus(held, elbow))
  const aside = unit(cross(down, Math.abs(down[2]) > 0.8 ? [1, 0, 0] : [0, 0, 1]))
  const bell = add(held, down, 14)
  const ends = [5, -5].map((away) => add(held, aside, away))
  return [
    ...ends.map((end, at) => rod(end, add(add(bell, aside, at ? -6 : 6), down, -4), 1.7, tones.iron, 1)),
    rod(ends[0], ends[1], 1.7, tones.iron, 1),
    ball(bell, 9.5, tones.iron, 1.1),
    ball(add(bell, [0, 2, 0]), 4.5, '#434c57', 1.2),
  ]
}

/** A band through these points, each of which may be a joint. */
export const band = (...through) => cord(through, 1.3, tones.band)
export const cable = (...through) => cord(through, 0.8, tones.iron)
const cord = (through, radius, fill) => (joints) => through.slice(1).map((to, at) =>
  rod(place(through[at], joints), place(to, joints), radius, fill, 4))
const place = (where, joints) => (typeof where === 'function' ? where(joints) : where)

/** A loop around both legs, seen in front. */
export const loop = (share = 0.8) => ({ right, left }) => {
  const [one, other] = [right, left].map(({ joint, knee }) => middle(joint, knee, share))
  return [{ fill: tones.band, balls: [[one, 2.2], [other, 2.2]], order: 14 }]
}

/** A skipping rope whose middle is at a height. */
export const rope = (height) => ({ right, left }) => {
  const [centre, half] = [middle(right.hand, left.hand), minus(right.hand, left.hand).map((value) => value / 2)]
  const at = (angle) => {
    const [aside, away] = [Math.cos(angle) * (1 + 0.35 * Math.sin(angle)), Math.sin(angle)]
    return add(add(centre, half, aside), [0, height - centre[1], 0], away)
  }
  return Array.from({ length: 24 }, (_, part) =>
    rod(at(part * Math.PI / 24), at((part + 1) * Math.PI / 24), 1, tones.band, height > centre[1] ? -30 : 12))
}

/** On the floor with a handle for both hands, or fixed to a machine. */
export const wheel = ({ at, radius = 11 } = {}) => ({ right, left }) => {
  const centre = at ?? middle(right.hand, left.hand)
  return [
    ...plate(centre, [0, 0, 1], radius, 5),
    ...(at ? [] : [rod(add(right.hand, [0, 0, 4]), add(left.hand, [0, 0, -4]), 1.6, tones.steel, 0)]),
  ]
}
