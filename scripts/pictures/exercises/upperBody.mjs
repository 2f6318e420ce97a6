import { add } from '../people/space.mjs'
import {
  bench, crossBench, footBoard, highBar, levers, pad, pulley, rods, roller, seat, swingingArms,
} from './equipment.mjs'
import { hanging, hinge, onBench, pushUp, pushUpLow, sitting, stand } from './poses.mjs'
import { band, barbell, dumbbells, leftHand, oneDumbbell, rightHand } from './tools.mjs'

const down = { elbows: [-0.1, -1, 0.5] }
const inclined = { hip: [0, 52], lean: -58, nod: 14, feet: [44, 8, 16] }
const upright = { ...sitting, hip: [0, 54], lean: -6 }
const behind = ({ top, chest }) => add(add(top, chest[0], -13), [0, -8, 0])
const underFeet = (side) => (joints) => add(joints[side].ankle, [4, -7, 0])
const beside = { hold: [6, -53, 21] }
const curled = { hold: [24, -6, 18], elbows: [-0.4, -1, 0] }
const overhead = { reach: [0, 56, 4] }
const atEars = { hold: [2, 4, 34], elbows: [0.2, -1, 0.3] }
const dipBar = (z) =>
  rods([[[-34, 2, z], [-34, 100, z]], [[34, 2, z], [34, 100, z]], [[-34, 100, z], [34, 100, z]]])
const machineFrame = (post, axle, height) => rods([
  [[post, 2, 0], [post, height, 0]], [[post, height, 0], [axle, height, 0]], [[axle, height, -27], [axle, height, 27]],
])
const across = { along: [0, 0, 1] }

export const chest = {
  'Flexiones': { view: 22, start: pushUp, end: pushUpLow },
  'Press de banca': {
    view: 30, tools: [bench(-84, 22), barbell()],
    start: { ...onBench, hands: [-42, 110, 27] }, end: { ...onBench, hands: [-34, 70, 27], ...down },
  },
  'Press inclinado con mancuernas': {
    view: 32, tools: [seat(), dumbbells(across)],
    start: { ...inclined, hands: [-26, 130, 16] }, end: { ...inclined, hands: [-20, 90, 36], ...down },
  },
  'Aperturas con mancuernas': {
    view: 48, above: 20, tools: [bench(-84, 22), dumbbells()],
    start: { ...onBench, hands: [-42, 108, 8], elbows: [0, 0, 1] },
    end: { ...onBench, hands: [-40, 62, 66], elbows: [0, -1, 0.3] },
  },
  'Fondos en paralelas': {
    view: 26, tools: [dipBar(-25), dipBar(25)],
    start: { hip: [-6, 114], lean: 8, feet: [-30, 44, 7], hands: [2, 102, 25], elbows: [-1, 0, 0] },
    end: { hip: [-16, 90], lean: 28, feet: [-44, 22, 7], hands: [2, 102, 25], elbows: [-1, 0.5, 0.2] },
  },
  'Flexiones con rodillas': {
    view: 22,
    start: {
      hip: [-5, 34], lean: 52, feet: [-68, 30, 7], toes: [-1, 0.4, 0], knees: [0, -1, 0], nod: -10, hands: [30, 4, 20],
    },
    end: {
      hip: [3.6, 15], lean: 82, feet: [-68, 30, 7], toes: [-1, 0.4, 0], knees: [0, -1, 0], nod: -14, hands: [32, 4, 22],
      elbows: [-1, 0.7, 0.9],
    },
  },
  'Flexiones inclinadas': {
    view: 18, tools: [crossBench(4)],
    start: { hip: [-25, 72], lean: 47, feet: [-85, 17, 7], toes: [0.3, -1, 0], nod: -10, hands: [14, 46, 19] },
    end: {
      hip: [-9, 47], lean: 68, feet: [-85, 17, 7], toes: [0.3, -1, 0], nod: -14, hands: [14, 46, 21],
      elbows: [-1, 0.7, 0.9],
    },
  },
  'Flexiones declinadas': {
    view: 18, tools: [crossBench(-100)],
    start: { hip: [0, 59.5], lean: 90, feet: [-81, 58, 7], toes: [0.2, -1, 0], nod: -14, hands: [44, 4, 20] },
    end: {
      hip: [-4, 34], lean: 108, feet: [-81, 58, 7], toes: [0.2, -1, 0], nod: -20, hands: [42, 4, 22],
      elbows: [-1, 0.7, 0.9],
    },
  },
  'Press de banca con mancuernas': {
    view: 30, tools: [bench(-84, 22), dumbbells(across)],
    start: { ...onBench, hands: [-42, 110, 14] }, end: { ...onBench, hands: [-36, 72, 34], ...down },
  },
  'Press inclinado con barra': {
    view: 32, tools: [seat(), barbell()],
    start: { ...inclined, hands: [-26, 130, 27] }, end: { ...inclined, hands: [-16, 92, 27], ...down },
  },
  'Press de pecho en máquina': {
    view: 14, tools: [seat(), levers([44, 176, 27]), machineFrame(-30, 44, 176)],
    start: { ...upright, hold: [16, -14, 27], elbows: [-1, -0.5, 0.6] }, end: { ...upright, reach: [54, -14, 6] },
  },
  'Press de pecho con banda': {
    view: -38,
    tools: [
      band(
        rightHand, ({ right }) => add(right.shoulder, [-8, -10, 7]), behind,
        ({ left }) => add(left.shoulder, [-8, -10, -7]), leftHand,
      ),
    ],
    start: { ...stand, hold: [16, -12, 24], elbows: [-1, -0.2, 0.8] }, end: { ...stand, reach: [55, -8, -4] },
  },
  'Cruce de poleas': {
    view: 78, tools: [
      pulley([-24, 168, 92], { to: rightHand, grip: 'one', aside: true, height: 186 }),
      pulley([-24, 168, -92], { to: leftHand, grip: 'one', aside: true, height: 186 }),
    ],
    start: {
      hip: [0, 86], lean: 10, rightFoot: [22, 8, 8], leftFoot: [-22, 10, 10], hands: [10, 130, 66],
      elbows: [-1, 0, 0.2],
    },
    end: {
      hip: [0, 86], lean: 10, rightFoot: [22, 8, 8], leftFoot: [-22, 10, 10], hands: [46, 98, 5], elbows: [0, 0.4, 1],
    },
  },
  'Contractor de pecho': {
    view: 58, tools: [seat(), swingingArms([-4, 152, 17]), machineFrame(-24, -4, 152)],
    start: { ...upright, hands: [10, 98, 64], elbows: [-0.6, -1, 0.3] },
    end: { ...upright, hands: [44, 98, 7], elbows: [0, -0.4, 1] },
  },
  'Pullover con mancuerna': {
    view: 18, tools: [bench(-64, 22)],
    start: { ...onBench, hands: [-42, 108, 4], tools: [oneDumbbell({ away: [0, 6, 0] })] },
    end: {
      ...onBench, hands: [-94, 66, 4], elbows: [0, 1, 0.6],
      tools: [oneDumbbell({ along: [1, 0.3, 0], away: [-6, -2, 0] })],
    },
  },
}

export const back = {
  'Peso muerto': {
    view: 28, tools: [barbell({ radius: 20 })],
    start: { ...hinge, hip: [-24, 54], lean: 58, nod: -32, feet: [0, 8, 8], knees: [1, 0, 0], hands: [8, 22, 26] },
    end: { ...stand, reach: [14, -53, 5] },
  },
  'Dominadas': {
    view: -52, tools: [highBar()],
    start: { ...hanging, hip: [0, 116], hands: [0, 212, 32] },
    end: { ...hanging, hip: [-4, 148], feet: [-24, 74, 7], nod: -14, hands: [0, 212, 34], elbows: [0, -1, 0.6] },
  },
  'Jalón al pecho': {
    view: -44, tools: [seat({ back: false }), roller(13, 'knee'), pulley([16, 174], { arm: 56, height: 178 })],
    start: { ...sitting, hip: [0, 54], lean: -2, hands: [12, 148, 32] },
    end: { ...sitting, hip: [0, 54], lean: -14, nod: 6, hands: [16, 95, 32], elbows: [-0.4, -1, 0.4] },
  },
  'Remo con barra': {
    view: 28, tools: [barbell()],
    start: { ...hinge, lean: 62, reach: [0, -56, 5] },
    end: { ...hinge, lean: 62, hold: [20, -28, 22], elbows: [-0.6, 1, 0.5] },
  },
  'Remo con mancuerna': {
    view: 22, tools: [bench(-56, 62, 40), dumbbells({ hands: ['right'] })],
    start: {
      hip: [0, 88], lean: 80, nod: -20, leftFoot: [-40, 47, 6], leftToes: [-1, -0.2, 0], leftKnee: [1, -1, 0],
      rightFoot: [-10, 8, 26], leftHand: [44, 45, 10], rightReach: [0, -56, 6],
    },
    end: {
      hip: [0, 88], lean: 80, nod: -20, leftFoot: [-40, 47, 6], leftToes: [-1, -0.2, 0], leftKnee: [1, -1, 0],
      rightFoot: [-10, 8, 26], leftHand: [44, 45, 10], rightHand: [16, 80, 25], rightElbow: [-0.5, 1, 0.2],
    },
  },
  'Remo en polea baja': {
    view: 16,
    tools: [
      pad([-14, 24], [40, 24]), rods([[[-8, 2, 0], [-8, 22, 0]], [[34, 2, 0], [34, 22, 0]]]), footBoard(16),
      pulley([96, 62], { height: 130 }),
    ],
    start: { hip: [0, 38], lean: 12, nod: -8, feet: [72, 34, 10], toes: [0.2, 1, 0], reach: [54, -12, -10] },
    end: { hip: [0, 38], lean: -8, feet: [72, 34, 10], toes: [0.2, 1, 0], hold: [20, -26, 6], elbows: [-1, -0.4, 0.3] },
  },
  'Dominadas supinas': {
    view: 48, underhand: true, tools: [highBar()],
    start: { ...hanging, hands: [0, 212, 15] },
    end: { ...hanging, hip: [-8, 148], feet: [-28, 74, 7], nod: -14, hands: [0, 212, 15], elbows: [0.6, -1, 0.1] },
  },
  'Dominadas asistidas con banda': {
    view: 20, tools: [highBar(), band([4, 212, 5], ({ right }) => add(right.ankle, [8, -8, 0]), [4, 212, -1])],
    start: { ...hanging, hip: [-8, 115], rightFoot: [10, 42, 3], leftFoot: [-34, 48, 7] },
    end: {
      ...hanging, hip: [-14, 148], rightFoot: [10, 74, 3], leftFoot: [-38, 84, 7], nod: -14, elbows: [0, -1, 0.6],
    },
  },
  'Jalón con agarre estrecho': {
    view: 12,
    tools: [seat({ back: false }), roller(13, 'knee'), pulley([16, 174], { arm: 56, height: 178, grip: 'short' })],
    start: { ...sitting, hip: [0, 54], lean: -2, hands: [14, 150, 5] },
    end: { ...sitting, hip: [0, 54], lean: -16, nod: 6, hands: [16, 90, 5], elbows: [-0.3, -1, 0.9] },
  },
  'Pullover en polea': {
    view: 16, tools: [pulley([74, 190], { height: 196 })],
    start: { ...stand, hip: [-8, 87], lean: 16, nod: -8, reach: [48, 26, 0], elbows: [0, -1, 0.5] },
    end: { ...stand, hip: [-8, 87], lean: 16, nod: -8, reach: [10, -54, 0], elbows: [-1, 0, 0.5] },
  },
  'Remo en máquina': {
    view: 22,
    tools: [
      seat({ back: false }), pad([20, 70], [20, 98]), rods([[[20, 84, 0], [70, 84, 0]]]), levers([48, 168, 22]),
      machineFrame(70, 48, 168),
    ],
    start: { ...sitting, hip: [0, 54], reach: [54, -14, 2] },
    end: { ...sitting, hip: [0, 54], hold: [10, -20, 25], elbows: [-1, -0.3, 0.4] },
  },
  'Remo invertido': {
    view: 22, tools: [highBar(89, { x: -12, z: 52 })],
    start: { hip: [1, 29], lean: -75, feet: [80, 8, 8], toes: [0.3, 1, 0], hands: [-12, 89, 26] },
    end: {
      hip: [12, 54], lean: -53, feet: [80, 8, 8], toes: [0.3, 1, 0], hands: [-12, 89, 26], elbows: [-0.4, -1, 0.7],
    },
  },
  'Remo en suspensión': {
    view: 18,
    tools: [
      band([66, 206, 0], rightHand), band([66, 206, 0], leftHand),
      rods([[[66, 206, 0], [66, 214, 0]], [[40, 214, 0], [92, 214, 0]]]),
    ],
    start: { hip: [-27, 75], lean: -35, nod: 10, feet: [20, 8, 9], toes: [1, 0.5, 0], reach: [46, 33, -4] },
    end: {
      hip: [-8, 85], lean: -20, nod: 6, feet: [20, 8, 9], toes: [1, 0.5, 0], hold: [14, -14, 20],
      elbows: [-1, -0.6, 0.2],
    },
  },
  'Remo con banda': {
    view: 18, tools: [band(rightHand, underFeet('right'), underFeet('left'), leftHand)],
    start: { hip: [0, 12], lean: 4, feet: [80, 10, 8], toes: [0.1, 1, 0], reach: [52, -22, -6] },
    end: { hip: [0, 12], lean: -6, feet: [80, 10, 8], toes: [0.1, 1, 0], hold: [20, -26, 14], elbows: [-1, -0.3, 0.4] },
  },
  'Extensión lumbar en banco': {
    view: 14,
    tools: [
      pad([-4, 56], [20, 80]), roller(-8),
      rods([[[8, 66, 0], [-14, 3, 0]], [[-60, 3, 0], [30, 3, 0]], [[-14, 40, 0], [-56, 14, 0]]]),
    ],
    start: {
      hip: [0, 82], lean: 45, feet: [-57, 24, 9], toes: [0.7, -0.6, 0], hold: [12, -8, 4], elbows: [0, -1, 0.8],
    },
    end: { hip: [0, 82], lean: 128, feet: [-57, 24, 9], toes: [0.7, -0.6, 0], hold: [12, -8, 4], elbows: [0, -1, 0.8] },
  },
  'Superman': {
    view: 18,
    start: { hip: [0, 12], lean: 90, feet: [-80, 9, 9], toes: [-1, -0.2, 0], hands: [94, 5, 18] },
    end: {
      hip: [0, 13], lean: 80, curl: -14, nod: -6, feet: [-78, 32, 9], toes: [-1, 0.2, 0], hands: [90, 52, 16],
      elbows: [0, 0, 1],
    },
  },
  'Encogimientos de hombros': {
    view: 62, tools: [dumbbells()],
    start: { ...stand, reach: [2, -56, 8], shrug: -2 }, end: { ...stand, reach: [2, -56, 8], shrug: 8 },
  },
}

export const shoulders = {
  'Press militar': {
    view: 34, tools: [barbell()],
    start: { ...stand, hold: [14, 3, 22], elbows: [0.5, -1, 0.2] }, end: { ...stand, ...overhead },
  },
  'Elevaciones laterales': {
    view: 72, tools: [dumbbells()], start: { ...stand, reach: [4, -55, 8] }, end: { ...stand, reach: [8, 2, 55] },
  },
  'Face pull': {
    view: 24, tools: [pulley([92, 138], { grip: 'rope', height: 176 })],
    start: { ...stand, hip: [-6, 87], lean: -4, reach: [54, 6, -10] },
    end: { ...stand, hip: [-6, 87], lean: -6, hold: [14, 14, 22], elbows: [-0.3, 0.2, 1] },
  },
  'Press de hombros con mancuernas': {
    view: 46, tools: [seat(), dumbbells(across)], start: { ...upright, ...atEars }, end: { ...upright, ...overhead },
  },
  'Press Arnold': {
    view: 58, tools: [dumbbells(across)],
    start: { ...stand, hold: [22, 0, 11], elbows: [0.3, -1, 0.1] }, end: { ...stand, ...overhead },
  },
  'Press de hombros en máquina': {
    view: 28, tools: [seat(), levers([-34, 120, 34]), machineFrame(-34, -34, 120)],
    start: { ...upright, hold: [8, 4, 28], elbows: [-0.1, -1, 0.4] }, end: { ...upright, reach: [4, 55, 8] },
  },
  'Elevaciones frontales': {
    view: 18, tools: [dumbbells(across)],
    start: { ...stand, reach: [14, -53, 5] }, end: { ...stand, reach: [56, 2, 0] },
  },
  'Elevación lateral en polea': {
    view: 80, tools: [pulley([4, 18, -74], { to: rightHand, grip: 'one', aside: true, height: 150 })],
    start: { ...stand, rightReach: [26, -47, -14], leftHold: [3, -37, 16], leftElbow: [-0.6, 0, 1] },
    end: { ...stand, rightReach: [12, 0, 54], leftHold: [3, -37, 16], leftElbow: [-0.6, 0, 1] },
  },
  'Pájaros': {
    view: 56, tools: [dumbbells()],
    start: { ...hinge, lean: 70, reach: [2, -54, -6] },
    end: { ...hinge, lean: 70, reach: [2, 6, 54], elbows: [0, -1, 0] },
  },
  'Remo al mentón': {
    view: 58, tools: [barbell({ radius: 14 })],
    start: { ...stand, reach: [14, -53, 10] }, end: { ...stand, hold: [17, -14, 26], elbows: [0, 0.5, 1] },
  },
  'Rotación externa con banda': {
    view: 66, above: 18, tools: [band(rightHand, leftHand)],
    start: { ...stand, hold: [30, -29, 10], elbows: [-1, -1, 0.1] },
    end: { ...stand, hold: [14, -29, 44], elbows: [-1, -1, 0.1] },
  },
  'Flexiones en pica': {
    view: 18,
    start: { hip: [0, 84], lean: 150, feet: [-45, 17, 8], toes: [0.4, -1, 0], hands: [47, 4, 20] },
    end: {
      hip: [8, 76], lean: 148, feet: [-45, 17, 8], toes: [0.4, -1, 0], nod: -10, hands: [40, 4, 22],
      elbows: [-1, 0.4, 0.8],
    },
  },
}

export const arms = {
  'Curl de bíceps': {
    view: 56, underhand: true, tools: [dumbbells(across)],
    start: { ...stand, hold: [12, -51, 22] }, end: { ...stand, ...curled },
  },
  'Curl martillo': {
    view: 12, tools: [dumbbells({ along: [1, 0.25, 0] })], start: { ...stand, ...beside }, end: { ...stand, ...curled },
  },
  'Curl con barra': {
    view: 34, underhand: true, tools: [barbell({ radius: 13 })],
    start: { ...stand, reach: [14, -53, 5] }, end: { ...stand, ...curled },
  },
  'Curl en banco Scott': {
    view: 22, underhand: true,
    tools: [
      seat({ back: false }), pad([12, 79], [36, 55], { width: 24 }),
      rods([[[26, 72, 0], [26, 3, 0]], [[0, 3, 0], [50, 3, 0]]]), barbell({ radius: 12, length: 48 }),
    ],
    start: { ...sitting, hip: [-4, 54], lean: 16, hands: [52, 62, 15], elbows: [0, -1, 0] },
    end: { ...sitting, hip: [-4, 54], lean: 16, hands: [30, 104, 15], elbows: [0.6, -1, 0] },
  },
  'Curl inclinado': {
    view: 22, underhand: true, tools: [seat(), dumbbells(across)],
    start: { ...inclined, lean: -42, reach: [0, -56, 6] },
    end: { ...inclined, lean: -42, reach: [20, -10, 4], elbows: [0, -1, 0] },
  },
  'Curl concentrado': {
    view: 48, underhand: true,
    tools: [crossBench(-22, { half: 34, depth: 32, height: 41 }), dumbbells({ ...across, hands: ['right'] })],
    start: {
      ...sitting, lean: 40, nod: -6, feet: [40, 8, 28], knees: [0.3, 0.6, 1], rightHand: [38, 34, 8],
      leftHand: [30, 62, 26],
    },
    end: {
      ...sitting, lean: 40, nod: -6, feet: [40, 8, 28], knees: [0.3, 0.6, 1], rightHand: [44, 74, 8],
      rightElbow: [0, -1, 0.3], leftHand: [30, 62, 26],
    },
  },
  'Curl en polea': {
    view: 16, underhand: true, tools: [pulley([76, 16], { height: 160 })],
    start: { ...stand, reach: [20, -50, 0] }, end: { ...stand, ...curled },
  },
  'Curl con banda': {
    view: 26, tools: [band(rightHand, underFeet('right'), underFeet('left'), leftHand)],
    start: { ...stand, ...beside }, end: { ...stand, ...curled },
  },
  'Extensión de tríceps en polea': {
    view: 18, tools: [pulley([52, 190], { height: 196 })],
    start: { ...stand, lean: 6, hold: [27, -14, 12], elbows: [-0.4, -1, 0] },
    end: { ...stand, lean: 6, hold: [14, -53, 12], elbows: [-1, 0, 0.1] },
  },
  'Press francés': {
    view: 18, tools: [bench(-84, 22), barbell({ radius: 12, length: 48 })],
    start: { ...onBench, hands: [-44, 110, 13] }, end: { ...onBench, hands: [-72, 78, 13], elbows: [0.4, 1, 0] },
  },
  'Extensión de tríceps sobre la cabeza': {
    view: -36, start: { ...stand, reach: [2, 55, -12], tools: [oneDumbbell({ away: [0, -8, 0] })] },
    end: { ...stand, hold: [-20, 22, 4], elbows: [0.5, 1, 0.5], tools: [oneDumbbell({ away: [0, -8, 0] })] },
  },
  'Patada de tríceps': {
    view: 16, tools: [dumbbells()],
    start: { ...hinge, lean: 62, hold: [28, -24, 19], elbows: [-0.6, 1, 0] },
    end: { ...hinge, lean: 62, hold: [8, -52, 19], elbows: [-1, 0.6, 0] },
  },
  'Press de banca con agarre cerrado': {
    view: 44, above: 16, tools: [bench(-84, 22), barbell()],
    start: { ...onBench, hands: [-42, 110, 11] }, end: { ...onBench, hands: [-26, 72, 11], elbows: [0.8, -1, 0.3] },
  },
  'Fondos en banco': {
    view: 18, tools: [crossBench(-52)],
    start: { hip: [-6, 46], lean: 0, feet: [64, 10, 9], toes: [0.5, 1, 0], hands: [-27, 45, 20], elbows: [-1, 0.2, 0] },
    end: { hip: [-4, 20], lean: -2, feet: [64, 10, 9], toes: [0.5, 1, 0], hands: [-27, 45, 20], elbows: [-1, 0.5, 0] },
  },
  'Flexiones diamante': {
    view: 42, above: 18,
    start: { ...pushUp, hands: [40, 4, 4] }, end: { ...pushUpLow, hands: [38, 4, 4], elbows: [-1, 0.6, 0.9] },
  },
}
