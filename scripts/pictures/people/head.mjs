import { readFileSync } from 'node:fs'
import { egg, inSight, spotAt, spotOf, turnedRight } from './egg.mjs'
import { pointsOf } from './outlines.mjs'
import { add, dot, hull, round, unit } from './space.mjs'

/**
 * People have the face of `sources/face.svg`, from wherever they are seen: what is drawn there lies here on an egg.
 * Hair and glasses are shown by the same names; of hair that falls there is what was needed so far.
 */
const portrait = readFileSync(new URL('../sources/face.svg', import.meta.url), 'utf8')
const drawn = (name) => pointsOf(new RegExp(`id="${name}"[^>]* d="([^"]+)"`).exec(portrait)[1])
const circle = ([x, y], across, down = across) => Array.from({ length: 16 }, (_, at) =>
  [x + across * Math.cos(at * Math.PI / 8), y + down * Math.sin(at * Math.PI / 8)])

const turns = Array.from({ length: 36 }, (_, at) => at * 10 - 180)
const rises = Array.from({ length: 19 }, (_, at) => at * 10 - 90)
const skull = turns.flatMap((turn) => rises.map((rise) => spotAt(turn, rise)))

/** How far down hair grows, by the turn away from the face. */
const hairline = (turn) => Math.abs(turn) < 60 ? 46 : Math.abs(turn) < 105 ? 18 : -32
const scalp = turns.flatMap((turn) =>
  [hairline(turn), ...rises].filter((rise) => rise >= hairline(turn)).map((rise) => spotAt(turn, rise)))

const temples = [42, 30, 15, 0, -15, -30, -45, -60, -75]
const face = [
  ...temples.map((rise) => spotAt(78, rise)), ...temples.toReversed().map((rise) => spotAt(-78, rise)),
]

const [hair, skin] = ['var(--hair)', 'var(--skin)']
const shape = (fill, outline, more) => ({ fill, outline, ...more })
const line = (stroke, outline, width, more) => ({ stroke, outline, width, ...more })
/** What a silhouette does without. */
const feature = { shown: 'features', usually: true }

/** How far a face turns towards whoever looks from the side, so that both of its eyes are seen. */
function turnTo([forward, , right]) {
  const turn = Math.atan2(right, forward) * 180 / Math.PI
  return Math.sign(turn) * Math.min(Math.max(0, Math.abs(turn) - 42) * 0.9, 43)
}

/** What of a head is seen, from behind to the front. */
export function drawHead({ skull: centre, head }, from) {
  const side = unit(head.map((axis, at) => dot(from.viewer, axis) / egg[at]))
  const isFaced = dot(from.viewer, head[0]) > -0.1
  const within = (way) => way.reduce((point, length, axis) => add(point, head[axis], length), centre)
  const ball = ([way, radius]) => round(from.flat(within(way)), radius)
  const around = (...balls) => hull(balls.flatMap(ball))

  const place = (spots, size = 1) =>
    spots.map((spot) => from.flat(within(spot.map((length, axis) => length * egg[axis] * size))))
  const laid = (points, size) => place(inSight(points.map((point) => spotOf(point, size)), side), size)

  const turn = turnTo(side)
  const onFace = (points) => points.map((point) => turnedRight(spotOf(point), turn))
  const mark = (points) => place(inSight(onFace(points), side))
  const stroke = (points) => place(onFace(points).filter((spot) => dot(spot, side) > 0))
  /** Where the mouth is the egg gets narrow: from the side it is drawn smaller, and higher. */
  const aside = Math.min(1, Math.abs(side[2]) * 1.3)
  const mouth = (points) => points.map(([x, y]) => [100 + (x - 100) * (1 - 0.25 * aside), y - 5 * aside])

  const ear = (sign) => [
    shape(skin, ball([[-0.6, -1.6, sign * 9.9], 2.3])),
    shape('var(--shade)', ball([[-0.4, -1.6, sign * 11.6], 1.1]), feature),
  ]
  /** An ear lies over the hair for whoever sees it from the side, else behind the cheek. */
  const ears = (isNear) => [1, -1].flatMap((sign) => {
    const near = sign * dot(from.viewer, head[2])
    return near > -0.45 && near >= 0.35 === isNear ? ear(sign) : []
  })

  const down = unit(add(head.map((axis) => -axis[1]), [-0.3, -0.3, -0.5]))
  const bow = [-14.5, 4, -8]
  const falling = [
    shape(hair, around([[-9.5, 6, -2], 3], [bow, 3.8]), { shown: 'tail' }),
    shape(hair, around([bow, 3.8], [add(bow, down, 11), 3.6], [add(bow, down, 19), 1]), { shown: 'tail' }),
    shape(hair, hull([...place(scalp, 1.12), ...around([[-3, -10, 7.5], 4.8], [[-3, -10, -7.5], 4.8])]),
      { shown: 'bob' }),
  ]

  return [
    ...(isFaced ? falling : []),
    ...ears(false),
    shape(skin, hull(place(skull))),
    shape(hair, hull(place(scalp, 1.08)), feature),
    shape(skin, place(inSight(face, side))),
    shape(hair, laid(drawn('beard')[0]), { shown: 'beard' }),
    shape(hair, laid(drawn('beard')[0]), { shown: 'stubble', opacity: 0.28 }),
    ...[[73, 102], [127, 102]].map((cheek) => shape('#f0605a', mark(circle(cheek, 8)), { ...feature, opacity: 0.2 })),
    ...[[84, 86], [116, 86]].map((eye) => shape('#2a2320', mark(circle(eye, 4.8, 5.8)), feature)),
    ...drawn('brows').map((brow) => line('var(--brows, var(--hair))', stroke(brow), 1.1, feature)),
    line('var(--shade)', stroke([[100, 90], [100, 99]]), 1, feature),
    shape('#fff', mark(mouth(drawn('smile')[0])), { shown: 'smile', usually: true }),
    line('#9c4a3c', stroke(mouth(pointsOf('M88 115q12 5 24 0')[0])), 1.3, { shown: 'calm' }),
    ...['parted', 'fringe', 'short', 'cropped'].map((cut) => shape(hair, laid(drawn(cut)[0], 1.08), { shown: cut })),
    ...[[84, 87], [116, 87]].map((glass) =>
      line('#2b323a', mark(circle(glass, 13.5)), 0.8, { closed: true, shown: 'glasses' })),
    ...ears(true),
    ...(isFaced ? [] : falling),
  ].filter(({ outline }) => outline.length)
}
