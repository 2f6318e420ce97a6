import { onHips } from '../figures.mjs'
import { add } from '../people/space.mjs'
import { block, footBoard, highBar, pad, pulley, rods, walls, wooden } from './equipment.mjs'
import { allFours, hanging, kneeling, lying, pushUp, squat, stand } from './poses.mjs'
import { band, cable, dumbbells, hands, kettlebell, leftHand, rightHand, rope, wheel } from './tools.mjs'

const atHead = { hold: [6, 27, 15], elbows: [0.2, 0.4, 1] }
const clasped = { hold: [42, -16, 3], elbows: [0, -1, 0] }
const onForearms = { hands: [76, 5, 13], elbows: [-1, -1, 0.1], nod: -12 }
const overhead = { reach: [0, 56, 4] }
const airborne = { toes: [0.5, -1, 0] }
const running = (forward, backward) => ({
  [`${forward}Reach`]: [26, -10, -4], [`${forward}Elbow`]: [-0.4, -1, 0],
  [`${backward}Reach`]: [4, -38, 8], [`${backward}Elbow`]: [-1, 0, 0],
})
const halfKneeling = { leftFoot: [-39, 6, 9], leftToes: [-1, -0.1, 0], leftKnee: [1, -1, 0] }

export const core = {
  'Plancha': {
    view: 18,
    start: { hip: [6, 32], lean: 87, ...onForearms, feet: [-64, 10, 8], toes: [0.2, -1, 0], knees: [0, -1, 0] },
    end: { hip: [6, 28], lean: 82, ...onForearms, feet: [-75, 17, 7], toes: [0.3, -1, 0] },
  },
  'Plancha lateral': {
    view: 84,
    start: {
      hip: [0, 18, -12], tilt: -56, rightFoot: [4, 17, 66], leftFoot: [-4, 8, -64], leftHand: [30, 5, 46],
      leftElbow: [-1, -0.4, 0], rightHold: [3, -36, 15], rightElbow: [-0.6, 0, 1],
    },
    end: {
      hip: [0, 37, -8], tilt: -73, rightFoot: [4, 19, 70], leftFoot: [-4, 8, -68], leftHand: [30, 5, 48],
      leftElbow: [-1, -1, 0], rightReach: [0, 57, 0],
    },
  },
  'Dead bug': {
    view: 16,
    start: { ...lying, feet: [38, 54, 9], toes: [0.2, 1, 0], knees: [0, 1, 0], reach: [0, 57, 0] },
    end: {
      ...lying, rightFoot: [38, 54, 9], rightKnee: [0, 1, 0], leftFoot: [80, 18, 9], toes: [0.2, 1, 0],
      leftReach: [0, 57, 0], rightReach: [-55, 8, 4],
    },
  },
  'Rueda abdominal': {
    view: 16, tools: [wheel()],
    start: { ...kneeling, hip: [-12, 48], lean: 66, nod: -10, hands: [42, 12, 11] },
    end: { ...kneeling, hip: [22, 43], lean: 90, nod: -14, hands: [112, 12, 11] },
  },
  'Crunch abdominal': { view: 16, start: { ...lying, ...atHead }, end: { ...lying, curl: 40, nod: 8, ...atHead } },
  'Crunch bicicleta': {
    view: 34, above: 18,
    start: {
      ...lying, curl: 36, twist: 32, ...atHead, leftFoot: [46, 44, 8], leftKnee: [-0.5, 1, 0], rightFoot: [78, 28, 8],
      toes: [0.6, 1, 0],
    },
    end: {
      ...lying, curl: 36, twist: -32, ...atHead, rightFoot: [46, 44, 8], rightKnee: [-0.5, 1, 0], leftFoot: [78, 28, 8],
      toes: [0.6, 1, 0],
    },
  },
  'Crunch en polea': {
    view: 14, tools: [pulley([80, 160], { grip: 'rope', height: 166 })],
    start: { ...kneeling, hip: [-4, 50], lean: 12, hold: [16, 20, 9], elbows: [0.6, -1, 0.4] },
    end: { ...kneeling, hip: [-10, 49], lean: 40, curl: 56, nod: 20, hold: [16, 20, 9], elbows: [0.6, -1, 0.4] },
  },
  'Elevación de piernas tumbado': {
    view: 16,
    start: { ...lying, feet: [12, 92, 8], toes: [-0.4, 1, 0] }, end: { ...lying, feet: [79, 24, 8], toes: [0.6, 1, 0] },
  },
  'Elevación de rodillas colgado': {
    view: 30, tools: [highBar()],
    start: { ...hanging, feet: [-2, 33, 7], hands: [0, 212, 24] },
    end: { ...hanging, lean: -10, hip: [8, 114], feet: [34, 96, 8], knees: [0.2, 1, 0], hands: [0, 212, 24] },
  },
  'Giros rusos': {
    view: 64, above: 16,
    start: { hip: [0, 12], lean: -34, feet: [62, 14, 8], twist: 62, ...clasped },
    end: { hip: [0, 12], lean: -34, feet: [62, 14, 8], twist: -62, ...clasped },
  },
  'Bird dog': {
    view: 16, start: allFours,
    end: {
      ...allFours, leftReach: [56, 9, 0], rightFoot: [-80, 58, 8], rightKnee: [0, -1, 0], rightToes: [-0.6, -1, 0],
    },
  },
  'Hollow hold': {
    view: 14,
    start: { ...lying, feet: [81, 10, 8], toes: [0.4, 1, 0], reach: [-56, -3, 2] },
    end: { ...lying, curl: 26, nod: 8, feet: [77, 36, 8], toes: [1, 0.6, 0], reach: [-48, 30, 0] },
  },
  'Press Pallof': {
    view: 60, tools: [pulley([14, 112, -96], { aside: true, grip: 'short', height: 150 })],
    start: { ...stand, hip: [0, 84], feet: [0, 8, 18], hold: [17, -16, 4], elbows: [-0.6, -0.8, 1] },
    end: { ...stand, hip: [0, 84], feet: [0, 8, 18], reach: [54, -12, -12] },
  },
  'Paseo del granjero': {
    view: 30, tools: [dumbbells({ size: 1.5 })],
    start: {
      ...stand, hip: [0, 86], rightFoot: [24, 8, 9], leftFoot: [-26, 15, 9], leftToes: [0.8, -0.7, 0],
      reach: [2, -56, 9],
    },
    end: {
      ...stand, hip: [28, 86], leftFoot: [52, 8, 9], rightFoot: [2, 15, 9], rightToes: [0.8, -0.7, 0],
      reach: [2, -56, 9],
    },
  },
  'Levantamiento turco': {
    view: 30, tools: [kettlebell({ hand: 'right', hangs: [-0.5, -0.5, 0.8] })],
    start: {
      ...lying, rightReach: [0, 57, 0], leftHand: [-30, 5, 60], leftElbow: [0, 1, 0.2],
      leftFoot: [80, 9, 16], leftToes: [0.2, 1, 0],
      rightFoot: [38, 8, 12],
    },
    end: { ...stand, hip: [36, 88], feet: [36, 8, 12], rightReach: [0, 57, 2] },
  },
}

export const cardio = {
  'Burpees': {
    view: 20, start: pushUp, end: { hip: [-20, 112], lean: 4, feet: [-28, 32, 8], ...airborne, ...overhead },
  },
  'Escaladores': {
    view: 18,
    start: { ...pushUp, rightFoot: [16, 17, 9], rightKnee: [1, 0.3, 0] },
    end: { ...pushUp, leftFoot: [16, 17, 9], leftKnee: [1, 0.3, 0] },
  },
  'Saltos a la comba': {
    view: 62,
    start: { ...stand, hold: [16, -34, 34], elbows: [-1, -1, 0], tools: [rope(206)] },
    end: {
      ...stand, hip: [0, 100], feet: [-4, 21, 7], ...airborne, hold: [16, -34, 34], elbows: [-1, -1, 0],
      tools: [rope(2)],
    },
  },
  'Jumping jacks': {
    view: 80, start: { ...stand, feet: [0, 8, 9], reach: [4, -55, 9] },
    end: { hip: [0, 88], feet: [0, 18, 38], toes: [0.6, -0.7, 0.3], reach: [2, 50, 26] },
  },
  'Skipping': {
    view: 20,
    start: {
      hip: [0, 90], lean: 4, leftFoot: [0, 11, 8], rightFoot: [32, 50, 8], rightToes: [1, -0.4, 0],
      ...running('left', 'right'),
    },
    end: {
      hip: [0, 90], lean: 4, rightFoot: [0, 11, 8], leftFoot: [32, 50, 8], leftToes: [1, -0.4, 0],
      ...running('right', 'left'),
    },
  },
  'Sentadilla con salto': {
    view: 30,
    start: { ...squat, hip: [-24, 56], lean: 40, reach: [-30, -44, 8] },
    end: { hip: [0, 114], feet: [-2, 34, 9], ...airborne, reach: [12, -54, 9] },
  },
  'Salto al cajón': {
    view: 22, tools: [block([34, 0, -28], [84, 48, 28], wooden)],
    start: { ...squat, hip: [-24, 60], lean: 42, reach: [-34, -42, 8] },
    end: { ...squat, hip: [34, 104], lean: 38, feet: [56, 56, 12], reach: [50, -18, 0] },
  },
  'Saltos de patinador': {
    view: 74,
    start: {
      hip: [-10, 68, 34], lean: 38, nod: -20, rightFoot: [0, 8, 42], leftFoot: [-36, 24, -80], leftKnee: [1, -0.6, 0],
      leftToes: [0.4, -1, 0], leftReach: [24, -48, -14], rightReach: [-24, -34, 28],
    },
    end: {
      hip: [-10, 68, -34], lean: 38, nod: -20, leftFoot: [0, 8, 42], rightFoot: [-36, 24, -84], rightKnee: [1, -0.6, 0],
      rightToes: [0.4, -1, 0], rightReach: [24, -48, -14], leftReach: [-24, -34, 28],
    },
  },
  'Thruster': {
    view: 36, tools: [dumbbells()],
    start: { ...squat, lean: 26, nod: -14, hold: [12, 6, 20], elbows: [0.7, -1, 0.2] }, end: { ...stand, ...overhead },
  },
  'Remo en ergómetro': {
    view: 12, tools: [
      rods([
        [[-62, 20, 0], [92, 26, 0]], [[-56, 2, 0], [-56, 20, 0]], [[104, 2, 0], [104, 40, 0]],
        [[84, 2, 0], [120, 2, 0]],
      ]),
      wheel({ at: [104, 46, 0], radius: 24 }), footBoard(13), cable([92, 56, 0], hands),
      (joints) => pad(add(joints.seat, [-11, -14, 0]), add(joints.seat, [11, -14, 0]))(),
    ],
    start: {
      hip: [24, 38], lean: 24, nod: -10, feet: [66, 34, 9], toes: [0.5, 1, 0], knees: [0, 1, 0.1], reach: [52, -22, -8],
    },
    end: {
      hip: [-12, 38], lean: -20, nod: 6, feet: [66, 34, 9], toes: [0.5, 1, 0], hold: [18, -22, 10],
      elbows: [-1, -0.5, 0.4],
    },
  },
}

export const mobility = {
  'Gato-camello': {
    view: 12,
    start: { ...allFours, lean: 48, curl: 66, nod: 30 }, end: { ...allFours, lean: 104, curl: -42, nod: -34 },
  },
  'Rotación torácica': {
    view: 26,
    start: { ...allFours, lean: 82, twist: -16, rightHold: [4, 26, 14], rightElbow: [1, -0.4, 0.6] },
    end: { ...allFours, twist: 52, look: 20, rightHold: [4, 26, 14], rightElbow: [0, 1, 1] },
  },
  'Movilidad de cadera 90/90': {
    view: 70, above: 20,
    start: {
      hip: [0, 12], lean: -18, feet: [40, 6, 26], rightKnee: [0.2, 0.2, 1], leftKnee: [0.4, 0.2, -1],
      hands: [-34, 5, 26], elbows: [-1, 0, 0],
    },
    end: {
      hip: [0, 12], lean: -18, feet: [40, 6, 26], leftKnee: [0.2, 0.2, 1], rightKnee: [0.4, 0.2, -1],
      hands: [-34, 5, 26], elbows: [-1, 0, 0],
    },
  },
  'Movilidad de tobillo en pared': {
    view: 14, tools: [block([62, 0, -40], [72, 150, 40], walls)],
    start: { ...halfKneeling, hip: [1, 50], rightFoot: [34, 8, 9], hands: [57, 98, 14] },
    end: { ...halfKneeling, hip: [12, 48], lean: 6, rightFoot: [34, 8, 9], hands: [57, 98, 14], elbows: [0, -1, 0.4] },
  },
  'Pasadas de hombro con banda': {
    view: 36, tools: [band(rightHand, leftHand)],
    start: { ...stand, reach: [42, 4, 30] }, end: { ...stand, reach: [-30, 36, 32] },
  },
  'Estiramiento de psoas': {
    view: 16,
    start: { ...halfKneeling, hip: [0, 50], rightFoot: [46, 8, 9], ...onHips },
    end: { ...halfKneeling, hip: [20, 44], lean: -6, rightFoot: [46, 8, 9], ...onHips },
  },
  'Estiramiento de isquiotibiales': {
    view: 18,
    start: { ...stand, hip: [0, 85], rightFoot: [36, 12, 9], leftFoot: [-4, 8, 9], rightToes: [0.5, 1, 0], ...onHips },
    end: {
      hip: [-18, 72], lean: 58, nod: -24, rightFoot: [36, 12, 9], leftFoot: [-4, 8, 9], rightToes: [0.5, 1, 0],
      ...onHips,
    },
  },
  'Postura del niño': {
    view: 16,
    start: allFours,
    end: { ...kneeling, hip: [-31, 28], feet: [-37, 6, 9], lean: 99, nod: 8, hands: [66, 5, 16], elbows: [0, 0.5, 1] },
  },
}
