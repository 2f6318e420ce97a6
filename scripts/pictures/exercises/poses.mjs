/** Poses that many exercises begin with or pass through. The floor is at height 0, a standing person's ankle at 8. */

export const stand = { hip: [0, 88], feet: [0, 8, 12], reach: [2, -55, 7] }
export const squat = { hip: [-25, 47], lean: 36, nod: -22, feet: [0, 8, 14], knees: [1, 0, 0.25] }
export const hinge = { hip: [-20, 83], lean: 72, nod: -28, feet: [0, 8, 11] }

export const lying = { hip: [0, 12], lean: -90, feet: [40, 8, 10], reach: [50, -7, 9], elbows: [0, 0.1, 1] }
export const onBench = { hip: [0, 53.5], lean: -90, feet: [42, 8, 17] }
export const sitting = { hip: [0, 52], feet: [42, 8, 13], reach: [10, -50, 6] }

export const kneeling = { hip: [0, 50], feet: [-39, 6, 9], toes: [-1, -0.1, 0], knees: [1, -1, 0] }
export const allFours = { ...kneeling, hip: [0, 50], lean: 79, nod: -12, hands: [42, 4, 16] }

const onToes = { feet: [-75, 17, 7], toes: [0.3, -1, 0], nod: -14 }
export const pushUp = { ...onToes, hip: [1, 45.5], lean: 69.5, hands: [42, 4, 20] }
export const pushUpLow = { ...onToes, hip: [6, 20], lean: 88, hands: [42, 4, 22], elbows: [-1, 0.7, 0.9] }

export const hanging = { hip: [0, 113], feet: [-20, 38, 7], hands: [0, 212, 28] }
