import { onHips } from '../figures.mjs'
import { add } from '../people/space.mjs'
import { rod, soft } from '../photos/scene.mjs'
import {
  bench, block, crossBench, footBoard, kneePads, pad, pulley, rods, roller, seat, walls, wooden,
} from './equipment.mjs'
import { allFours, hinge, kneeling, lying, sitting, squat, stand } from './poses.mjs'
import { tones } from './shapes.mjs'
import { barbell, dumbbells, kettlebell, loop, oneDumbbell } from './tools.mjs'

const onBack = { hold: [-9, 4, 27], elbows: [-0.6, -1, 0.2] }
const onShoulders = { hold: [12, 2, 22], elbows: [1, -0.12, 0] }
const goblet = { hold: [16, -10, 4], elbows: [0.2, -1, 0.4] }
const ahead = { reach: [54, 0, -4] }
const onLap = ({ seat: hip }) => add(hip, [2, 18, 0])
const wide = { feet: [0, 8, 38], toes: [0.6, 0, 0.6], knees: [0.5, 0, 1] }
const hanging = { reach: [3, -55, 8] }
const asideOpen = { feet: [30, 14, 46], knees: [0.4, 0.6, 1], toes: [1, 0, 0.5] }
const asideClosed = { feet: [41, 13, 9], knees: [0.4, 1, 0.1], toes: [1, 0, 0] }
const onFloor = { hands: [2, 5, 26], elbows: [0, 0.1, 1] }
const braced = { hold: [29, -12, 3], elbows: [0, -0.5, 1] }
const propped = { hands: [-14, 46, 27], elbows: [-1, 0, 0.3] }
const fitball = (middle) => () => [soft('#5ba3cc', [middle, 28])]
const handles = { hands: [4, 47, 21] }

export const legs = {
  'Sentadilla': { view: 32, start: { ...stand, ...ahead }, end: { ...squat, ...ahead } },
  'Sentadilla con barra': {
    view: 32, tools: [barbell()], start: { ...stand, ...onBack }, end: { ...squat, ...onBack },
  },
  'Sentadilla goblet': {
    view: 45, tools: [oneDumbbell()],
    start: { ...stand, ...goblet }, end: { ...squat, hip: [-24, 42], lean: 26, nod: -14, feet: [0, 8, 18], ...goblet },
  },
  'Sentadilla búlgara': {
    view: 18, tools: [bench(-100, -44), dumbbells()],
    start: { hip: [2, 83], rightFoot: [20, 8, 9], leftFoot: [-56, 47, 9], leftToes: [-1, -0.2, 0], ...hanging },
    end: {
      hip: [2, 50], lean: 10, rightFoot: [20, 8, 9], leftFoot: [-56, 47, 9], leftToes: [-1, -0.2, 0],
      leftKnee: [0.3, -1, 0], ...hanging,
    },
  },
  'Zancada': {
    view: 25,
    start: { ...stand, hip: [-34, 88], feet: [-34, 8, 9] },
    end: { hip: [0, 50], rightFoot: [42, 8, 9], leftFoot: [-38, 17, 9], leftToes: [0.5, -1, 0], reach: [2, -55, 7] },
  },
  'Zancada lateral': {
    view: 78,
    start: { hip: [0, 88, -36], rightFoot: [0, 8, -27], leftFoot: [0, 8, 45], ...braced },
    end: { hip: [-20, 50, 22], lean: 34, nod: -20, rightFoot: [0, 8, 36], leftFoot: [0, 8, 45], ...braced },
  },
  'Subida al cajón': {
    view: 22, tools: [block([18, 0, -26], [66, 40, 26], wooden)],
    start: { hip: [-2, 86], lean: 12, rightFoot: [34, 48, 9], leftFoot: [-8, 8, 9], reach: [4, -54, 7] },
    end: { hip: [34, 127], rightFoot: [34, 48, 9], leftFoot: [40, 66, 9], reach: [4, -54, 7] },
  },
  'Prensa de piernas': {
    view: 12,
    tools: [
      seat({ base: false }), footBoard(22),
      rods([
        [[-26, 3, 0], [40, 3, 0]], [[14, 3, 0], [96, 92, 0]], [[-20, 3, 0], [-4, 20, 0]], [[96, 92, 0], [96, 3, 0]],
        [[40, 3, 0], [98, 3, 0]],
      ]),
    ],
    start: { hip: [0, 32], lean: -48, feet: [62, 82, 12], toes: [-0.68, 0.73, 0], hands: [8, 24, 21] },
    end: {
      hip: [0, 32], lean: -48, feet: [36, 56, 12], toes: [-0.68, 0.73, 0], knees: [-0.6, 1, 0.2], hands: [8, 24, 21],
    },
  },
  'Extensión de cuádriceps': {
    view: 14, tools: [seat(), roller(7)],
    start: { ...sitting, hip: [0, 58], lean: -8, feet: [38, 20, 9], ...handles },
    end: { ...sitting, hip: [0, 58], lean: -8, feet: [80, 56, 9], ...handles },
  },
  'Curl femoral tumbado': {
    view: 16, tools: [bench(-44, 62, 46), roller(-8)],
    start: { hip: [0, 57], lean: 90, nod: -20, feet: [-80, 57, 9], toes: [-0.3, -1, 0], hands: [58, 36, 17] },
    end: {
      hip: [0, 57], lean: 90, nod: -20, feet: [-38, 95, 9], toes: [-1, 0.2, 0], knees: [-1, -1, 0], hands: [58, 36, 17],
    },
  },
  'Elevación de talones': {
    view: 16, tools: [block([4, 0, -26], [42, 12, 26], wooden)],
    start: { ...stand, hip: [0, 93], feet: [0, 13, 9], toes: [1, 0.35, 0] },
    end: { ...stand, hip: [4, 111], feet: [2, 30, 9], toes: [1, -0.75, 0] },
  },
  'Sentadilla frontal': {
    view: 38, tools: [barbell()],
    start: { ...stand, ...onShoulders }, end: { ...squat, hip: [-20, 45], lean: 22, nod: -14, ...onShoulders },
  },
  'Sentadilla sumo': {
    view: 62, tools: [oneDumbbell({ away: [0, -9, 0] })],
    start: { hip: [0, 80], ...wide, reach: [25, -48, -13] },
    end: { hip: [-12, 52], lean: 16, nod: -10, ...wide, reach: [12, -54, -13] },
  },
  'Sentadilla en multipower': {
    view: 32,
    tools: [
      barbell(),
      rods([[[-10, 0, -44], [-10, 200, -44]], [[-10, 0, 44], [-10, 200, 44]], [[-10, 200, -44], [-10, 200, 44]]]),
    ],
    start: { ...stand, hip: [0, 87], feet: [14, 8, 12], ...onBack },
    end: { hip: [-14, 47], lean: 18, nod: -10, feet: [14, 8, 14], ...onBack },
  },
  'Sentadilla hack': {
    view: 16,
    tools: [
      seat({ base: false, saddle: false }), footBoard(24),
      rods([[[-66, 150, 0], [-2, 6, 0]], [[-66, 150, 0], [-66, 3, 0]], [[-66, 3, 0], [36, 3, 0]]]),
    ],
    start: {
      hip: [-22, 90], lean: -24, nod: 10, feet: [8, 16, 13], toes: [1, 0.35, 0], hold: [8, 10, 18],
      elbows: [0.6, -1, 0.5],
    },
    end: {
      hip: [-8, 58], lean: -24, nod: 10, feet: [8, 16, 13], toes: [1, 0.35, 0], hold: [8, 10, 18],
      elbows: [0.6, -1, 0.5],
    },
  },
  'Sentadilla isométrica en pared': {
    view: 14, tools: [block([-26, 0, -46], [-14, 178, 46], walls)],
    start: { ...stand, hip: [0, 83], feet: [24, 8, 10] },
    end: { hip: [0, 49], feet: [41, 8, 10], reach: [4, -53, 8] },
  },
  'Sentadilla a la silla': {
    view: 24,
    tools: [
      pad([-12, 38], [20, 38], { colour: wooden }), pad([-18, 48], [-24, 84], { colour: wooden }),
      rods(
        [
          [[-14, 2, -12], [-14, 36, -12]], [[20, 2, -12], [20, 36, -12]], [[-14, 2, 12], [-24, 84, 12]],
          [[20, 2, 12], [20, 36, 12]], [[-14, 36, -12], [-24, 84, -12]],
        ],
        { colour: '#b9814c' },
      ),
    ],
    start: { ...stand, hip: [38, 88], feet: [40, 8, 11], ...ahead },
    end: { hip: [4, 53], lean: 20, nod: -12, feet: [40, 8, 11], ...ahead },
  },
  'Zancada hacia atrás': {
    view: 52,
    start: { ...stand, hip: [40, 88], feet: [40, 8, 9], ...onHips },
    end: { hip: [0, 50], leftFoot: [42, 8, 9], rightFoot: [-38, 17, 9], rightToes: [0.5, -1, 0], ...onHips },
  },
  'Zancadas caminando': {
    view: 22, tools: [dumbbells()],
    start: { hip: [-40, 50], leftFoot: [2, 8, 9], rightFoot: [-78, 17, 9], rightToes: [0.5, -1, 0], ...hanging },
    end: { hip: [40, 50], rightFoot: [82, 8, 9], leftFoot: [2, 17, 9], leftToes: [0.5, -1, 0], ...hanging },
  },
  'Curl femoral sentado': {
    view: 14, tools: [seat(), roller(-8), roller(13, 'knee')],
    start: { ...sitting, hip: [0, 60], lean: -10, feet: [80, 54, 9], ...handles },
    end: { ...sitting, hip: [0, 60], lean: -10, feet: [28, 24, 9], ...handles },
  },
  'Curl femoral con fitball': {
    view: 14,
    start: {
      hip: [0, 29], lean: -114, nod: 24, feet: [74, 62, 8], toes: [0.1, 1, 0], ...onFloor,
      tools: [fitball([76, 28, 0])],
    },
    end: {
      hip: [-9, 42], lean: -135, nod: 45, feet: [38, 61, 8], toes: [0.5, 1, 0], knees: [0, 1, 0.1], ...onFloor,
      tools: [fitball([42, 28, 0])],
    },
  },
  'Curl nórdico': {
    view: 18,
    tools: [
      () => [rod(tones.pad, [-35, 16, -18], [-35, 16, 18], 5)],
      rods([[[-35, 2, -20], [-35, 16, -20]], [[-35, 2, 20], [-35, 16, 20]]]),
    ],
    start: { ...kneeling, hold: [20, -16, 12], elbows: [-0.3, -1, 0.3] },
    end: { ...kneeling, hip: [32, 35], lean: 50, nod: -20, hold: [26, -8, 14], elbows: [-0.3, -1, 0.4] },
  },
  'Aductores en máquina': {
    view: 66, tools: [seat(), kneePads(-1)],
    start: { hip: [0, 56], lean: -6, ...asideOpen, ...handles },
    end: { hip: [0, 56], lean: -6, ...asideClosed, ...handles },
  },
  'Elevación de talones sentado': {
    view: 14, tools: [seat({ back: false }), roller(12, 'knee'), block([46, 0, -24], [70, 8, 24])],
    start: { ...sitting, hip: [0, 53], feet: [40, 10, 9], toes: [1, 0.3, 0], hands: [38, 66, 10] },
    end: { ...sitting, hip: [0, 53], feet: [40, 23, 9], toes: [1, -0.65, 0], hands: [38, 78, 10] },
  },
}

export const glutes = {
  'Peso muerto rumano': {
    view: 28, tools: [barbell()],
    start: { ...stand, reach: [14, -53, 6] }, end: { ...hinge, reach: [-9, -55, 6] },
  },
  'Puente de glúteo': { view: 16, start: lying, end: { ...lying, hip: [-7.5, 36], lean: -125, nod: 35 } },
  'Hip thrust': {
    view: 15, tools: [crossBench(-76), barbell({ at: onLap, radius: 14 })],
    start: { hip: [-16, 22], lean: -42, nod: 22, feet: [38, 8, 13], hands: [-14, 40, 26] },
    end: { hip: [-3, 53], lean: -91, nod: 40, feet: [38, 8, 13], hands: [-1, 71, 26] },
  },
  'Patada de glúteo en polea': {
    view: 14, tools: [pulley([66, 16], { to: ({ right }) => right.ankle, grip: 'one', height: 170 })],
    start: { ...stand, lean: 14, hands: [66, 116, 8], hip: [0, 87] },
    end: { hip: [-4, 87], lean: 26, nod: -12, leftFoot: [0, 8, 8], rightFoot: [-62, 38, 9], hands: [66, 116, 8] },
  },
  'Abducción con banda': {
    view: 66, tools: [crossBench(-20, { half: 34, depth: 34, height: 41 }), loop()],
    start: { ...sitting, feet: [40, 8, 12], ...propped },
    end: { ...sitting, feet: [38, 8, 22], knees: [0.4, 0.6, 1.2], ...propped },
  },
  'Kettlebell swing': {
    view: 56,
    start: {
      ...hinge, hip: [-24, 74], lean: 56, feet: [0, 8, 27], hands: [2, 54, 3],
      tools: [kettlebell({ hangs: [-0.4, -1, 0] })],
    },
    end: { ...stand, feet: [0, 8, 27], hip: [0, 85], reach: [54, -6, -13], tools: [kettlebell()] },
  },
  'Peso muerto sumo': {
    view: 52, tools: [barbell({ radius: 20 })],
    start: { hip: [-16, 47], lean: 46, nod: -24, ...wide, hands: [8, 20, 13] },
    end: { hip: [0, 80], ...wide, reach: [19, -50, 0] },
  },
  'Peso muerto a una pierna': {
    view: 18, tools: [dumbbells({ along: [0, 0, 1] })],
    start: { ...stand, reach: [14, -53, 5] },
    end: { hip: [-8, 85], lean: 78, nod: -26, leftFoot: [0, 8, 6], rightFoot: [-86, 78, 8], reach: [0, -55, 4] },
  },
  'Buenos días': {
    view: 30, tools: [barbell()],
    start: { ...stand, ...onBack }, end: { ...hinge, lean: 68, ...onBack },
  },
  'Puente de glúteo a una pierna': {
    view: 16,
    start: { ...lying, rightFoot: [62, 58, 9] },
    end: { ...lying, hip: [-7.5, 36], lean: -125, nod: 35, rightFoot: [60, 81, 9] },
  },
  'Patada de glúteo en cuadrupedia': {
    view: 16, start: allFours,
    end: { ...allFours, rightFoot: [-44, 92, 9], rightKnee: [-1, -0.6, 0], rightToes: [-1, 0.2, 0] },
  },
  'Abductores en máquina': {
    view: 66, tools: [seat(), kneePads(1)],
    start: { hip: [0, 56], lean: -6, ...asideClosed, ...handles },
    end: { hip: [0, 56], lean: -6, ...asideOpen, ...handles },
  },
  'Paso lateral con banda': {
    view: 74, tools: [loop(0.95)],
    start: { hip: [-16, 66, -14], lean: 26, nod: -14, rightFoot: [0, 8, 0], leftFoot: [0, 8, 28], ...braced },
    end: { hip: [-16, 64, 8], lean: 26, nod: -14, rightFoot: [0, 8, 44], leftFoot: [0, 8, 28], ...braced },
  },
  'Almeja': {
    view: 90, above: 24, tools: [loop()],
    start: {
      hip: [0, 17, 0], tilt: -84, side: 14, rightFoot: [4, 22, 58], leftFoot: [4, 8, -58], knees: [1, 0, 0],
      leftHand: [16, 6, 68], leftElbow: [1, 0.6, 0],
      rightHand: [28, 6, -30], rightElbow: [0.6, 1, 0],
    },
    end: {
      hip: [0, 17, 0], tilt: -84, side: 14, rightFoot: [4, 22, 58], leftFoot: [4, 8, -58], leftKnee: [1, 0, 0],
      rightKnee: [0.6, 1, 0], leftHand: [16, 6, 68], leftElbow: [1, 0.6, 0],
      rightHand: [28, 6, -30], rightElbow: [0.6, 1, 0],
    },
  },
}
