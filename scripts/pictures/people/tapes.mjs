import { soft, thing } from '../photos/scene.mjs'
import { bodyParts } from './body.mjs'
import { add, cross, distance, dot, middle, minus, unit } from './space.mjs'

const angles = Array.from({ length: 41 }, (_, at) => at * Math.PI / 20)

/** Returns how far a point is outside the shape between pairs of balls. Inside, this is negative. */
const outside = (pairs, point) => Math.min(...pairs.map(([[from, wide], [to, narrow]]) => {
  const way = minus(to, from)
  const share = Math.min(1, Math.max(0, dot(minus(point, from), way) / (dot(way, way) || 1)))
  return distance(point, add(from, way, share)) - wide - share * (narrow - wide)
}))

/** A measuring tape around the line from one joint to the next, where the body ends. */
function tape(pairs, { from, to, at = 0.5, forward }) {
  const along = unit(minus(to, from))
  const aside = unit(cross(along, forward))
  const ahead = cross(aside, along)
  const centre = middle(from, to, at)
  const points = angles.map((angle) => {
    const way = add(add([0, 0, 0], aside, Math.sin(angle)), ahead, Math.cos(angle))
    let far = 0
    while (outside(pairs, add(centre, way, far)) < 0) far += 0.1
    return add(centre, way, far)
  })
  return thing('round', '#fb9220', points.slice(1).map((point, index) => [[points[index], 0.8], [point, 0.8]]))
}

/** Returns the tapes for all girths of a standing person. Arm and leg are measured on the left. */
export function tapes(body) {
  const { seat, waist, top, skull, chest: [forward], left } = body
  const { shoulder, elbow, hand, joint, knee, ankle } = left
  return [
    { from: top, to: skull, at: 0.42 },
    { from: top, to: waist, at: 0.12, limbs: ['arm 0', 'arm 1'] },
    { from: top, to: waist, at: 0.46 },
    { from: waist, to: seat, at: 0 },
    { from: waist, to: seat, at: 1, limbs: ['leg 0', 'leg 1'] },
    { from: shoulder, to: elbow, at: 0.7, limbs: ['arm 1'] },
    { from: elbow, to: hand, at: 0.22, limbs: ['arm 1'] },
    { from: joint, to: knee, at: 0.72, limbs: ['leg 1'] },
    { from: knee, to: ankle, at: 0.32, limbs: ['leg 1'] },
  ].map(({ limbs = [], ...line }) => {
    const parts = bodyParts(body).filter(({ limb }) => limb ? limbs.includes(limb) : line.from !== shoulder)
    return tape(parts.flatMap(({ balls }) => soft('', ...balls).parts), { ...line, forward })
  })
}
