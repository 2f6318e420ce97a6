// The things and people in photos. Points are in centimetres: to the right, up, and towards the viewer.
import { bodyParts, joints } from '../people/body.mjs'
import { add, distance, middle } from '../people/space.mjs'

const kinds = { round: 0, box: 1, disc: 2, board: 3 }

/** A thing of one colour. Its parts melt into each other, and each is a pair of balls, as [[x, y, z], radius]. */
export const thing = (kind, colour, parts, gloss = 0) => ({ kind: kinds[kind], colour, parts, gloss })

export const soft = (colour, ...balls) => thing('round', colour, pairsOf(balls), 0.2)
/** A rod from one end to the other. */
export const rod = (colour, from, to, radius, thinner = radius) =>
  thing('round', colour, [[[from, radius], [to, thinner]]], 0.5)
export const disc = (colour, from, to, radius) => thing('disc', colour, [[[from, radius], [to, radius]]], 0.4)
/** A flat thing of any outline. It consists of discs of the same height that melt together, each as [x, z, radius]. */
export const slab = (colour, low, high, ...discs) =>
  thing('disc', colour, discs.map(([x, z, radius]) => [[[x, low, z], radius], [[x, high, z], radius]]))
/** A box, by its middle and its full measures. */
export const box = (colour, middle, measures, rounding = 1) =>
  thing('box', colour, [[[middle, rounding], [measures.map((value) => value / 2), 0]]])

/** A padded board from one end to the other. `width` and `thick` are measured from its middle, to both sides. */
export const board = (colour, from, to, width, thick) => thing('board', colour, [[[from, width], [to, thick]]])

const pairsOf = (balls) => balls.length === 1
  ? [[balls[0], balls[0]]]
  : balls.flatMap((ball, at) => balls.slice(at + 1).map((other) => [ball, other]))

/** Returns the middle and the radius of a ball around a thing. */
export function around({ kind, parts }) {
  if (kind === kinds.box) {
    const [[centre], [half]] = parts[0]
    return [centre, Math.hypot(...half)]
  }
  if (kind === kinds.board) {
    const [[from, width], [to, thick]] = parts[0]
    return [middle(from, to), Math.hypot(distance(from, to) / 2, width) + thick]
  }
  const balls = parts.flat()
  const centre = [0, 1, 2].map((axis) => {
    const values = balls.map(([point]) => point[axis])
    return (Math.min(...values) + Math.max(...values)) / 2
  })
  return [centre, Math.max(...balls.map(([point, radius]) => distance(point, centre) + radius * 1.2))]
}

const usual = { shorts: '#2b323a', shoes: '#fb9220', socks: '#ffffff', sole: '#ffffff' }
const cuts = {
  tail: 1, bob: 2, short: 4, beard: 8, glasses: 16, curls: 32, stubble: 64, calm: 128, long: 256, fringe: 512,
  sad: 1024,
}

/**
 * Returns a person in a pose, who stands `at` [right, near] and faces the viewer, or is turned away by degrees. Parts
 * that melt together look fuller than they are, so they are drawn slimmer. `hands` are the points where things can be
 * held.
 */
export function person({ looks, pose, at: [x, z] = [0, 0], turn = 0 }) {
  const body = joints({ build: looks.build, ...pose })
  const angle = turn * Math.PI / 180
  const forward = [Math.sin(angle), 0, Math.cos(angle)]
  const right = [-forward[2], 0, forward[0]]
  const placed = ([ahead, up, aside]) => add(add([0, up, 0], forward, ahead), right, aside)
  const colours = { ...usual, ...looks, neck: looks.skin }

  const worn = new Map()
  for (const { tone, balls, limb } of bodyParts(body)) {
    // A shirt and trousers are one thing each. Arms and legs are separate, so that they do not melt into what they
    // touch.
    const key = ['top', 'shorts', 'neck'].includes(tone) ? tone : `${tone} ${limb}`
    const whole = worn.get(key) ?? thing('round', colours[tone], [])
    const slim = limb ? 0.88 : 0.92
    whole.parts.push(...pairsOf(balls.map(([point, radius]) => [add(placed(point), [x, 0, z]), radius * slim])))
    worn.set(key, whole)
  }
  const head = {
    middle: add(placed(body.skull), [x, 0, z]),
    axes: body.head.map(placed),
    skin: looks.skin,
    hair: looks.hair,
    brows: looks.brows ?? looks.hair,
    cut: looks.has.reduce((sum, name) => sum | cuts[name], 0),
  }
  const hands = [body.right, body.left].map(({ hand }) => add(placed(hand), [x, 0, z]))
  return { things: [...worn.values()], heads: [head], hands }
}
