// Photos of dishes on a table, four times as large as in reality.
import { box, disc, rod, slab, soft } from './scene.mjs'
import { morning, scene } from './scenes.mjs'

const above = { size: [1440, 1080], shots: 2, eye: [0, 190, 130], aim: [0, 8, 2], zoom: 1.78 }
const onTable = (cloth, ...things) =>
  scene({ ...morning, floor: cloth, wall: cloth, boards: 0, panes: [0, 0, 1e4, 1e4] }, above, ...things)

/** Returns places around the middle, evenly spread between two distances. */
const spread = (count, [from, to], start = 0) => Array.from({ length: count }, (_, at) => {
  const [turn, far] = [start + at * 2.4, from + (to - from) * Math.sqrt((at + 0.5) / count)]
  return [Math.cos(turn) * far, Math.sin(turn) * far]
})

const ring = (colour, height, radius, thick, [from, to] = [0, 1]) => {
  const steps = Array.from({ length: 37 }, (_, at) => (from + (to - from) * at / 36) * 2 * Math.PI)
  const place = (angle) => [Math.cos(angle) * radius, height, Math.sin(angle) * radius]
  const parts = steps.slice(1).map((angle, at) => [[place(steps[at]), thick], [place(angle), thick]])
  return { ...soft(colour, [[0, 0, 0], 1]), parts }
}

const plate = [disc('#fbf8f2', [0, 0, 0], [0, 4, 0], 58), ring('#fbf8f2', 4.5, 57, 2.5)]
const bowlOf = (colour) =>
  [disc('#fbf8f2', [0, 0, 0], [0, 24, 0], 50), ring('#fbf8f2', 25, 50, 3.4), disc(colour, [0, 20, 0], [0, 25, 0], 48)]
const balls = (colour, places, height, radius) => places.map(([x, z]) => soft(colour, [[x, height, z], radius]))

export const yogurt = (cloth, fruit, size) => onTable(cloth, bowlOf('#f8f1e6'),
  balls(fruit, spread(14, [-2, 24]).map(([x, z]) => [x - 16, z]), 26 + size / 3, size),
  balls('#c08a4b', spread(34, [1, 19], 1).map(([x, z]) => [x + 23, z + 4]), 26, 3),
  balls('#e2b477', spread(16, [1, 18], 2).map(([x, z]) => [x + 22, z + 3]), 28, 2.6))

export const soup = (cloth) => onTable(cloth, bowlOf('#ef9433'),
  ring('#fdeecb', 25, 24, 1.6, [0.1, 0.75]), ring('#fdeecb', 25, 14, 1.4, [0.5, 1.2]),
  spread(16, [3, 30], 3).map(([x, z], at) =>
    soft('#5c8a48', [[x, 26, z], 1.8], [[x + 4 * Math.cos(at), 26, z + 4 * Math.sin(at)], 1])),
  rod('#b8c0c8', [70, 3, -30], [78, 3, 34], 2), soft('#b8c0c8', [[70, 3, -34], 7], [[69, 3, -44], 5]))

export const pancakes = (cloth) => onTable(cloth, plate,
  [0, 1, 2, 3].map((at) => disc(at % 2 ? '#e3ab66' : '#d99a52',
    [at % 2 * 3 - 1, 5 + at * 7, at % 3 - 1], [at % 2 * 3 - 1, 11.5 + at * 7, at % 3 - 1], 38)),
  disc('#9c4f1a', [0, 32, 0], [0, 33.5, 0], 24), soft('#9c4f1a', [[18, 32, 12], 6], [[30, 32, 20], 4]),
  rod('#9c4f1a', [31, 31, 21], [34, 14, 23], 3, 3.6), box('#fbe08a', [-4, 36, -4], [15, 6, 13], 1.5),
  balls('#42498f', spread(5, [44, 49], 2), 8, 4.4),
  [[-46, 16], [-36, 30], [-20, 41], [46, 2], [44, -14]].map(([x, z]) => disc('#f9e7a8', [x, 5, z], [x, 9, z], 7)))

export const salmon = (cloth) => onTable(cloth, plate,
  slab('#f08a64', 4, 17, [-22, 21, 14], [-10, 19, 16], [4, 18, 16.5], [17, 17, 14], [28, 14, 10], [37, 11, 6]),
  [-24, -13, -2, 9, 20].map((x, at) => rod('#ffd0b5', [x, 16.6, 8 + at / 2], [x + 5, 16.6, 30 - at * 1.6], 0.9)),
  [[-38, -14], [-25, -20], [-31, -32], [-16, -33], [-12, -18]].flatMap(([x, z], at) =>
    [disc('#d99a3a', [x, 5, z], [x, 9 + at, z], 8), disc('#f6d98a', [x, 6, z], [x, 9.6 + at, z], 7)]),
  [-40, -34, -28, -22, -16].map((z, at) => rod('#5b9a4c', [5 + at, 7, z], [38 + at % 2 * 4, 8, z + 6], 2.2, 3)))
