// Poses of people in photos (`people/body.mjs`).

export const relaxed = { hip: [0, 88.8], feet: [0, 8, 11], reach: [2, -54, 8] }
export const onHips = { hold: [3, -37, 15], elbows: [-0.6, 0, 1], grip: [1, 0, 0] }

export const figures = {
  /** Holds the arms away from the body, as for being measured. */
  measured: { hip: [0, 88.2], feet: [0, 8, 14], reach: [2, -53.5, 18.5], elbows: [-0.3, 0, 1], weight: -0.4 },
  runner: {
    hip: [0, 93], lean: 17, nod: -12, rightFoot: [-46, 30, 8], rightToes: [0.3, -1, 0], leftFoot: [32, 42, 8],
    leftToes: [1, -0.2, 0], rightHold: [30, -4, 5], rightElbow: [-0.4, -1, 0], leftReach: [-22, -34, 8],
    leftElbow: [-1, 0, 0.2], grip: [1, 0.5, 0],
  },
  lifter: {
    hip: [0, 80], feet: [0, 8, 22], toes: [0.7, 0, 0.6], knees: [0.6, 0, 1], reach: [2, 53, 17], grip: [0, 0, 1],
  },
  explaining: {
    ...onHips, hip: [0, 88], feet: [0, 8, 10], trousers: true,
    leftReach: [32, 4, 14], leftElbow: [0, -1, 0.4], leftGrip: false,
  },
  greeting: {
    ...onHips, hip: [0, 88], feet: [0, 8, 10], trousers: true,
    side: 3, rightReach: [14, 21, 21], rightElbow: [0, -1, 0.6], rightThumb: [0, 0, -1], rightGrip: false,
  },
}
