import { handParts } from './hands.mjs'
import { add, cross, dot, middle, reaching, turned, unit } from './space.mjs'

/**
 * Returns the positions of a person's joints in a pose. Fields of hands, arms, legs and feet are for both sides, with
 * the third number outwards. Fields for one side, such as `rightHand`, take precedence. In centimetres and degrees:
 * - `hip`: the point between the hip joints.
 * - `lean` and `tilt`: how far the trunk leans forward, and to the right. The chest adds `curl`, `side` and `twist`,
 *   the head `nod` and `look`.
 * - `feet`: the ankles.
 * - `hands`, `reach` or `hold`: the hands as points, as a way from the shoulder, or as one from the chest in its own
 *   directions.
 * - `elbows`, `knees` and `toes`: the directions in which the joints bend, and the shoes point.
 * - `grip`: the direction of what the hands close around, with thumbs inwards, or outwards if `underhand`. For open
 *   hands, `thumbs` may be the direction of the thumbs.
 * - `weight`: 1 is about fifteen kilos more.
 * - `build`: how far the trunk reaches to the sides.
 * - `trousers`: true if they reach down to the shoes.
 */
export function joints(pose) {
  const { hip: [x, y, z = 0], lean = 0, tilt = 0, curl = 0, side = 0, twist = 0, nod = 0, look = 0 } = pose
  const pelvis = posture([[1, 0, 0], [0, 1, 0], [0, 0, 1]], { lean, tilt })
  const chest = posture(pelvis, { turn: twist, lean: curl, tilt: side })
  const head = posture(chest, { turn: look, lean: nod })
  const seat = [x, y, z]
  const waist = add(seat, middle(pelvis[1], chest[1], 0.3), 17)
  const top = add(waist, chest[1], 25)
  const trunk = { seat, waist, top, pelvis, chest, head, skull: within(add(top, chest[1], 12), head, [1.5, 14, 0]) }
  const [right, left] = [limbs('right', 1, pose, trunk), limbs('left', -1, pose, trunk)]
  const { weight = 0, trousers = false } = pose
  return { ...trunk, right, left, weight, trousers, build: buildOf(pose), missed: [...right.missed, ...left.missed] }
}

const buildOf = ({ build }) => ({ shoulders: 16, chest: 9.5, waist: 6, hips: 6.5, ...build })

/** Turns the directions forward, up and right of a part of the body. */
function posture([forward, up, right], { turn = 0, lean = 0, tilt = 0 }) {
  const [ahead, aside] = turned(forward, right, turn)
  const [rising, facing] = turned(up, ahead, lean)
  const [upright, across] = turned(rising, aside, tilt)
  return [facing, upright, across]
}

const within = (from, axes, way) => way.reduce((point, length, axis) => add(point, axes[axis], length), from)

function limbs(name, sign, pose, { seat, top, pelvis, chest }) {
  const outwards = ([x, y, z = 0]) => [x, y, sign * z]
  const own = (one, both) => pose[name + one] ?? pose[both]
  const turnedWay = (axes, way) => within([0, 0, 0], axes, outwards(way))

  const shoulder = within(top, chest, [0, pose.shrug ?? 0, sign * buildOf(pose).shoulders])
  const places = {
    Hold: (way) => add(top, turnedWay(chest, way)),
    Hand: outwards,
    Reach: (way) => add(shoulder, outwards(way)),
  }
  const both = { Hold: pose.hold, Hand: pose.hands, Reach: pose.reach }
  const kinds = Object.keys(places)
  const ownKind = kinds.find((kind) => pose[name + kind])
  const kind = ownKind ?? kinds.find((each) => both[each])
  const target = places[kind](ownKind ? pose[name + kind] : both[kind])
  const elbows = own('Elbow', 'elbows')
  const arm = reaching(shoulder, target, [28, 29], elbows ? outwards(elbows) : turnedWay(chest, [-1, -0.6, 0.5]))

  const joint = add(seat, pelvis[2], sign * 8.5)
  const knees = own('Knee', 'knees')
  const towards = knees ? outwards(knees) : turnedWay(pelvis, [1, 0.2, 0.15])
  const leg = reaching(joint, outwards(own('Foot', 'feet')), [42, 39.5], towards)
  const shin = unit(add(leg.end, leg.bend, -1))
  const toes = own('Toes', 'toes')
  const thumb = own('Thumb', 'thumbs')

  const missed = Object.entries({ hand: arm.missed, foot: leg.missed })
    .flatMap(([part, short]) => (short > 1.5 ? `${name} ${part} ${short.toFixed(0)} cm short` : []))
  return {
    sign, grip: own('Grip', 'grip'), thumb: thumb && outwards(thumb), underhand: pose.underhand, missed,
    shoulder, elbow: arm.bend, hand: arm.end, joint, knee: leg.bend, ankle: leg.end, shin,
    foot: toes ? unit(outwards(toes)) : restingFoot(shin, leg, joint, pelvis, sign),
  }
}

/** Returns the direction of a foot: flat on the floor if the person stands, or else hanging from the shin. */
function restingFoot(shin, { bend, end }, joint, [forward], sign) {
  if (end[1] < 12 && shin[1] < -0.3) return unit([forward[0] + 0.01, 0, forward[2] + sign * 0.2])
  const ahead = cross(shin, cross(add(bend, middle(joint, end), -1), shin))
  return unit(add(unit(ahead), shin, 0.5))
}

/** Returns the direction below a foot: at a right angle to it, away from the shin. */
export const soleOf = ({ shin, foot }) => unit(add(shin, foot, -dot(shin, foot)))

/** Returns the visible parts of a body: balls that melt together, with a tone. Parts of arms and legs have a `limb`. */
export function bodyParts({ seat, waist, top, skull, pelvis, chest, weight, trousers, build, right, left }) {
  const pair = (from, axes, [x, y, z], radius) => [z, -z].map((aside) => [within(from, axes, [x, y, aside]), radius])
  const seated = pair(seat, pelvis, [0, 1, build.hips + 1 + 2 * weight], 11.6 + weight)
  const hips = pair(seat, pelvis, [0, 5, build.hips + 1.7 + 2 * weight], 12.3 + weight)
  const belly = pair(waist, chest, [0, 2, build.waist + 3 * weight], 10 + 2 * weight)
  if (weight > 0) belly.push([within(waist, chest, [7 * weight, -3, 0]), 12 + 2 * weight])
  const ribs = pair(top, chest, [0.5, -3, build.chest], 11.8 + weight)
  return [
    { tone: 'neck', balls: [[within(top, chest, [1, 4.4, 0]), 5.4], [middle(top, skull, 0.6), 5]] },
    { tone: 'shorts', balls: seated },
    { tone: 'top', balls: [...hips, ...belly] },
    { tone: 'top', balls: [...belly, ...ribs] },
    ...[right, left].flatMap((side, at) => [
      ...legParts(side, weight, trousers).map((part) => ({ ...part, limb: `leg ${at}` })),
      ...armParts(side, weight).map((part) => ({ ...part, limb: `arm ${at}` })),
      ...handParts(side, chest).map((balls) => ({ tone: 'skin', balls, limb: `hand ${at}` })),
    ]),
  ]
}

function legParts({ joint, knee, ankle, shin, foot }, weight, trousers) {
  const sole = soleOf({ shin, foot })
  const shoe = (down, wider) => [[-2, 3, 4.3], [6, 3.2, 4.1], [14, 5, 2.8]].map(([forward, below, radius]) =>
    [within(ankle, [foot, sole], [forward, below + down]), radius + wider])
  const calf = middle(knee, ankle, 0.3)
  const leg = trousers ? 'shorts' : 'skin'
  const wide = (radius) => radius + weight + (trousers ? 1 : 0)
  return [
    { tone: leg, balls: [[joint, 10.4 + weight], [knee, wide(7)]] },
    { tone: leg, balls: [[knee, wide(7)], [calf, wide(7)]] },
    { tone: leg, balls: [[calf, wide(7)], [ankle, trousers ? 6 : 4.2]] },
    { tone: trousers ? 'shorts' : 'socks', balls: [[middle(ankle, knee, 0.1), 4.9], [ankle, 4.7]] },
    { tone: 'sole', balls: shoe(1.3, -0.1) },
    { tone: 'shoes', balls: shoe(0, 0) },
    { tone: 'shorts', balls: [[joint, 12 + weight], [middle(joint, knee), 10.6 + weight]] },
  ]
}

function armParts({ shoulder, elbow, hand }, weight) {
  const wrist = middle(hand, elbow, 0.17)
  const forearm = middle(elbow, wrist, 0.3)
  return [
    { tone: 'skin', balls: [[shoulder, 7], [middle(shoulder, elbow, 0.55), 6.2 + weight]] },
    { tone: 'skin', balls: [[middle(shoulder, elbow, 0.55), 6.2 + weight], [elbow, 4.9 + weight]] },
    { tone: 'top', balls: [[shoulder, 8.3], [middle(shoulder, elbow, 0.45), 7.3 + weight]] },
    { tone: 'skin', balls: [[elbow, 4.9 + weight], [forearm, 5.3 + weight]] },
    { tone: 'skin', balls: [[forearm, 5.3 + weight], [wrist, 3.4]] },
  ]
}
