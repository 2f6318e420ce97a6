import { add, cross, dot, middle, unit } from './space.mjs'

/** The fingers from the index to the little one: the distance to the side, and the relative length. */
const fingers = [[3.2, 0.93], [1.1, 1], [-1.1, 0.95], [-3.1, 0.8]]

/**
 * The shapes of a hand: the joints of its fingers and of the thumb, and the back of its palm. Points are relative to
 * where the hand holds things: towards the fingers, to the thumb's side, and out of the palm.
 */
const shapes = {
  relaxed: {
    back: 0, finger: [[3.4, 0, 0], [7, 0, 0.7], [9.6, 0, 2.6]], thumb: [[-3.4, 2.4, 0.4], [0.6, 5.2, 1.4], [4, 5, 2.2]],
  },
  /** Around a bar. */
  closed: {
    fills: true, back: -2.6, finger: [[2.2, 0, -2.2], [4.2, 0, 1.2], [0.6, 0, 3.1]],
    thumb: [[-3.4, 2.6, -1.8], [-1.6, 4.6, 1.6], [1.6, 2.8, 4]],
  },
  /** On the ground. */
  flat: {
    back: -0.6, finger: [[4, 0, 0], [8, 0, 1.2], [11, 0, 2]], thumb: [[-2, 2.6, 0.4], [1.4, 5.8, 1.4], [4.4, 7.2, 2]],
  },
}

const across = (way, from) => unit(add(way, from, -dot(way, from)))

/** Returns the shape of a hand, and the directions of its fingers and of its thumb. */
function holdOf({ elbow, hand, sign, grip, thumb, underhand }, [forward, up, right]) {
  const arm = unit(add(hand, elbow, -1))
  if (grip) {
    const wish = add(add(forward, up, 0.3), right, (underhand ? 0.6 : -0.6) * sign)
    const inwards = unit(grip.map((value) => value * (dot(grip, wish) < 0 ? -1 : 1)))
    return { shape: shapes.closed, along: across(arm, inwards), thumb: inwards }
  }
  if (hand[1] < 7) {
    const [ahead, , aside] = Math.hypot(up[0], up[2]) > 0.5 ? up : forward
    const along = unit([ahead, 0, aside])
    return { shape: shapes.flat, along, thumb: cross(along, [0, sign, 0]) }
  }
  // The thumb points up, or forward if the arm itself points up or down.
  const aside = thumb ?? (Math.abs(dot(up, arm)) < 0.5 ? up : forward)
  return { shape: shapes.relaxed, along: arm, thumb: across(aside, arm) }
}

/** Returns the visible parts of a hand: pairs of balls that melt together. */
export function handParts(side, chest) {
  const { shape, along, thumb } = holdOf(side, chest)
  const palm = cross(along, thumb).map((value) => -side.sign * value)
  const at = ([ahead, aside, out]) => add(add(add(side.hand, along, ahead), thumb, aside), palm, out)
  const chain = (points, radius) => points.slice(1).map((point, index) => [[points[index], radius], [point, radius]])

  const wrist = [middle(side.hand, side.elbow, 0.17), 3.4]
  const heel = [2, -2].map((aside) => [at([-1, aside, shape.back]), 2.8])
  return [
    [wrist, heel[0]], [wrist, heel[1]],
    ...fingers.flatMap(([aside, long]) => {
      const joints = shape.finger.map(([ahead, , out], joint) => at([joint ? ahead * long : ahead, aside, out]))
      return [[heel[aside > 0 ? 0 : 1], [joints[0], 1.9]], ...chain(joints, 1.25)]
    }),
    ...chain(shape.thumb.map(at), 1.5),
    ...(shape.fills ? [[[at([-0.5, 1.6, 0]), 2.4], [at([-0.5, -1.6, 0]), 2.4]]] : []),
  ]
}
