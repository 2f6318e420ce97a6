import { lying } from './poses.mjs'

const hop = { lean: 12, rightReach: [30, -30, 2], leftReach: [-26, -40, 6], leftKnee: [1, 0.2, 0] }

/** The exercises that the demonstration's studio has added, by the names of their files. */
export const studio = {
  multisaltos: {
    view: 20,
    start: {
      ...hop, hip: [-8, 78], rightFoot: [0, 9, 8], rightKnee: [1, 0, 0.1], leftFoot: [-30, 36, 8], leftToes: [0, -1, 0],
    },
    end: {
      ...hop, hip: [10, 108], rightFoot: [-2, 27, 8], rightToes: [0.5, -1, 0], leftFoot: [26, 66, 8],
      leftToes: [1, -0.4, 0],
    },
  },
  respiracion: {
    view: 16,
    start: lying, end: { ...lying, rightHold: [17, -34, 0], rightElbow: [-0.6, -0.3, 1] },
  },
}
