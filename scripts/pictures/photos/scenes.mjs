// The scenes of all photos: the rooms, and the people in them.
import { people } from '../faces.mjs'
import { figures, relaxed } from '../figures.mjs'
import { joints } from '../people/body.mjs'
import { add, middle, minus, unit } from '../people/space.mjs'
import { tapes } from '../people/tapes.mjs'
import { box, disc, person, rod, soft, thing } from './scene.mjs'

export const morning = {
  sunWay: [-0.62, 0.62, 0.62], sun: '#ffdfb4', strength: 1.35, sky: '#f3efe7', glow: 0.72, floor: '#dcb083',
  panes: [0, 85, 130, 92],
}
const evening = {
  sunWay: [0.75, 0.5, 0.5], sun: '#ffc793', strength: 0.8, sky: '#f1e6da', glow: 0.9, floor: '#a98a72',
  panes: [10, 120, 70, 80],
}
const studioWall = '#dfe5d8'

/** A backdrop of one colour for a view from this direction. Its floor bends up to the wall. */
export function backdrop([x, , z], colour) {
  const front = unit([x, 0, z])
  return {
    sunWay: add(add([0, 0.8, 0], [front[2], 0, -front[0]], -0.5), front, 0.5), sun: '#ffeedd', strength: 0.78,
    sky: '#f4f2f3', glow: 0.74, floor: colour, wall: colour, boards: 0, panes: [0, 0, 1e4, 1e4], front, behind: 260,
    bend: 120,
  }
}

/** A ladder on the wall. */
const wallBars = (x, z = -116) => [
  ...[-42, 42].map((side) => box('#b9814c', [x + side, 118, z], [6, 236, 9], 1)),
  ...Array.from({ length: 11 }, (_, at) => rod('#e0b583', [x - 41, 18 + at * 20, z], [x + 41, 18 + at * 20, z], 2)),
]

const greens = ['#4b8a60', '#63a478', '#39704f']
const plant = (x, z, pot = '#f3ece2') => [
  disc(pot, [x, 0, z], [x, 34, z], 16),
  ...Array.from({ length: 12 }, (_, at) => {
    const [aside, near] = [Math.cos(at * 2.4), Math.sin(at * 2.4)]
    const leaf = [x + aside * (13 + at), 56 + at * 6, z + near * (13 + at)]
    const tip = add(leaf, [aside * 13, 3, near * 13])
    return thing('round', greens[at % 3], [[[[x, 30, z], 1], [leaf, 6]], [[leaf, 6], [tip, 1]]], 0.2)
  }),
]

const iron = '#2b323a'
const kettlebell = (x, z, colour) => [
  soft(colour, [[x, 10, z], 10]),
  ...[-5, 5].map((side) => rod(iron, [x + side * 1.2, 16, z], [x + side, 25, z], 1.7)),
  rod(iron, [x - 5, 26, z], [x + 5, 26, z], 1.7),
]

const ball = (x, z, colour) => [soft(colour, [[x, 32, z], 32])]

const rug = (x, z, colour) => [disc(colour, [x, 0, z], [x, 1.2, z], 78)]

const sofa = (x, z, colour) => [
  box(colour, [x, 24, z], [150, 30, 70], 8),
  box(colour, [x, 50, z - 28], [150, 62, 22], 9),
  ...[-74, 74].map((side) => box(colour, [x + side, 34, z], [20, 48, 74], 8)),
]

const picture = (x, y, colour, more) => [
  box('#f6f1e9', [x, y, -127], [46, 60, 4], 0.5), box(colour, [x, y, -125], [36, 50, 3], 0.5), ...(more ?? []),
]

function barbell([right, left], half, radius) {
  const axis = unit(minus(right, left))
  const centre = middle(right, left)
  const at = (way) => add(centre, axis, way)
  return [
    rod('#b3bcc6', at(-half), at(half), 1.5),
    ...[-1, 1].flatMap((side) => [
      disc(iron, at(side * (half - 14)), at(side * (half - 9)), radius),
      disc('#e8505b', at(side * (half - 8.500)), at(side * (half - 4.500)), radius * 0.72),
    ]),
  ]
}

export const scene = (room, view, ...parts) => ({
  room, ...view,
  things: parts.flat(2).flatMap((part) => part.things ?? part),
  heads: parts.flat(2).flatMap((part) => part.heads ?? []),
})

/** A view of a standing person, twice as large as it is shown, for smooth edges. */
const standing = { size: [600, 1500], shots: 3, eye: [0, 112, 480], aim: [0, 92, 0], zoom: 2.35 }

/** Returns the same looks without a smile. */
const calm = (looks) => ({ ...looks, has: [...looks.has, 'calm'] })

/** A photo before the training: at home, in an old shirt. */
export const before = (looks, pose, { wall, sofa: cushions, worn }) =>
  scene({ ...evening, wall }, standing,
    person({ looks: { ...calm(looks), ...worn, shoes: '#e9e4dd' }, pose, turn: 12 }),
    sofa(62, -78, cushions), plant(-50, -96, '#b98a66'), picture(28, 168, '#d8a583'))

const sides = { front: 0, side: 90, back: 180 }
const mirror = { size: [720, 960], shots: 4, eye: [0, 100, 500], aim: [0, 88, 0], zoom: 2.45 }

/** A progress photo, as people take them at home: always in the same place, from the front, the side or the back. */
export const progress = (looks, side, weight) =>
  scene({ ...morning, wall: '#e4ddd2', panes: [-20, 60, 150, 110] }, mirror,
    person({ looks: calm(looks), pose: { ...relaxed, weight }, turn: sides[side] }),
    plant(-92, -96), picture(62, 150, '#c98f6b'), rug(0, 0, '#cbb9a4'))

const corners = {
  bars: [studioWall, wallBars(-46), ball(66, -70, '#f0a45d'), kettlebell(-40, -34, '#3d6f9c')],
  weights: ['#c3d3de', barbell([[40, 23, -84], [-40, 23, -84]], 92, 23), kettlebell(44, -30, '#e8505b'),
    kettlebell(-46, -44, '#f0a45d'), picture(-34, 172, '#6f93ad')],
  garden: ['#f3d9c0', plant(-56, -84), plant(58, -100, '#b98a66'), rug(0, 0, '#8e5572'), picture(32, 176, '#8fbfa9')],
  balls: ['#d5cfec', wallBars(54), ball(-62, -74, '#6369d1'), kettlebell(44, -30, '#2a9d8f'), rug(0, 0, '#e9c46a')],
}

/** A photo after the training: in the morning, in a corner of the studio. */
export const after = (looks, pose, corner) => {
  const [wall, ...things] = corners[corner]
  return scene({ ...morning, wall, panes: [0, 115, 130, 92] }, standing, person({ looks, pose, turn: -8 }), things)
}

const wide = { size: [1680, 945], eye: [0, 118, 560], aim: [0, 101, 0], zoom: 2.55 }

function lifting(looks, at, turn) {
  const lifter = person({ looks, pose: figures.lifter, at, turn })
  return [lifter, barbell(lifter.hands, 74, 20)]
}

/** A trainer who greets the viewer in the studio, while a client trains. */
export const training = (trainer, client) =>
  scene({ ...morning, wall: studioWall, panes: [-45, 112, 230, 160] }, { ...wide, aim: [0, 111, 180] },
    person({ looks: trainer, pose: figures.greeting, at: [-58, 180], turn: 8 }), lifting(client, [96, -10], -14),
    wallBars(-188), wallBars(-102), ball(6, -84, '#f0a45d'), plant(176, -92), rug(96, -10, '#4f7f73'),
    kettlebell(-166, -40, '#e8505b'), kettlebell(-140, -56, '#3d6f9c'), picture(60, 175, '#e8a57c'))

/** A trainer who explains, and a client who lifts, without the studio. */
export const trainingAlone = (trainer, client) =>
  scene(backdrop([0, 0, 1], '#e8f2ec'), { ...wide, size: [840, 540], aim: [0, 102, 0], zoom: 2.35, isCutOut: true },
    person({ looks: trainer, pose: figures.explaining, at: [-84, 10], turn: 38 }), lifting(client, [78, 0], -22))

const track = {
  ...morning, wall: '#0d6b52', floor: '#0f7558', strength: 1.9, glow: 0.6, boards: 0,
  panes: [0, 78, 128, 96],
}
/** A view for tall pictures, half as large again as it is shown, for smooth edges. */
const upright = { size: [1350, 2400], eye: [0, 248, 620], aim: [0, 232, 0], zoom: 1.15 }

/** A runner on Korvana's own track, in its green. */
export const running = (looks) =>
  scene(track, upright, person({ looks, pose: figures.runner, turn: 70 }),
    [-92, -31, 30, 91].map((z) => box('#e6ff85', [0, 0, z], [900, 1, 5], 0.4)))

/** A person's face, in front of a colour of their own. */
export const portrait = (looks) =>
  scene({ ...morning, wall: looks.ground, strength: 1.1, panes: [0, 150, 400, 300] },
    { size: [192, 192], eye: [0, 160, 330], aim: [0, 153, 0], zoom: 7.2 }, person({ looks, pose: relaxed, turn: 12 }))

/** A sad person, without a room. */
export const sorry = (looks) =>
  scene(backdrop([0, 0, 1], '#e8f2ec'),
    { size: [800, 600], shots: 2, eye: [0, 156, 330], aim: [0, 148, 0], zoom: 5.8, isCutOut: true },
    person({ looks: { ...looks, has: [...looks.has, 'sad'] }, pose: { ...relaxed, nod: 6 }, turn: 14 }))

/** A clay figure, which looks like nobody in particular. */
const clay = (view, looks, pose, ground, more) => scene(backdrop(view, ground),
  { eye: add([0, 90, 0], unit(view), 900), aim: [0, 89, 0], zoom: 4.4, ...more },
  person({ looks: { ...people.anybody, ...looks }, pose, turn: 90 }))

/** A clay figure with a tape at each place where people are measured. */
export function measured(looks) {
  const pose = { ...figures.measured, build: looks.build }
  const body = clay([1, 0.1, 0], looks, pose, '#e8f2ec', { size: [520, 700], isCutOut: true })
  return { ...body, things: [...body.things, ...tapes(joints(pose))] }
}

/** A clay figure that shows how to stand for a progress photo. */
export const example = (view) => clay(view, {}, relaxed, '#eadfd0', { size: [300, 400] })

/** A trainer in front of the phone that films him. */
export const recording = (trainer) =>
  scene({ ...morning, wall: studioWall, panes: [0, 80, 230, 98] }, { ...wide, size: [720, 405] },
    person({ looks: trainer, pose: figures.explaining, at: [62, 0], turn: -24 }),
    box(iron, [-70, 122, 40], [62, 36, 3], 2), box('#f6f8f7', [-70, 122, 41.2], [56, 30, 2], 0.6),
    [[-96, 62], [-70, 14], [-44, 62]].map(([x, z]) => rod(iron, [-70, 92, 39], [x, 1, z], 1.6)),
    rod(iron, [-70, 104, 39], [-70, 90, 39], 2), wallBars(100), plant(-150, -92), rug(62, 0, '#4f7f73'),
    kettlebell(8, -28, '#e8505b'))

/** The studio before the first session of the day. */
export const early = scene({ ...morning, wall: studioWall, panes: [-20, 80, 230, 98] },
  { ...wide, size: [1200, 800], aim: [0, 84, 0], zoom: 2.6 },
  wallBars(-96), wallBars(-10), plant(126, -92), picture(72, 172, '#e8a57c'), rug(6, 6, '#4f7f73'),
  ball(88, -44, '#f0a45d'), kettlebell(-24, 18, '#e8505b'), kettlebell(4, 2, '#3d6f9c'),
  barbell([[-130, 20, -30], [-40, 20, -60]], 62, 20))
