// Photos of things, which a screen shows while it has no content yet.
import { unit } from '../people/space.mjs'
import { arc, facing, object, tones, wire } from './alone.mjs'
import { board, box, disc, rod, soft } from './scene.mjs'

const { white, paper, iron, steel, green, red, orange, blue } = tones

const tick = (colour, [x, y, z], size, thick) =>
  wire(colour, thick, [x - size, y, z], [x - size / 4, y - size * 0.75, z], [x + size, y + size * 0.75, z])

export const calendar = object(
  box(white, [0, 48, 0], [74, 70, 12], 5), box(red, [0, 76, 0.6], [75, 17, 13], 5),
  [-20, 20].map((x) => arc(steel, 1.8, [x, 86, 0], 5)),
  [58, 45, 32, 19].flatMap((y, row) => [-25, -12.5, 0, 12.5, 25].map((x, day) =>
    box(row === 2 && day === 3 ? green : paper, [x, y, 6], [9, 9, 3], 1.6))))

const bubble = (colour, [x, y, z], [width, height], side) => [
  box(colour, [x, y, z], [width, height, 12], 5.5),
  soft(colour, ...[[13, 6, 5], [7, -9, 1.6]].map(([inwards, up, radius]) =>
    [[x + side * (width / 2 - inwards), y - height / 2 + up, z], radius])),
]
export const bubbles = object(
  bubble('#8fcdb4', [-14, 66, -12], [60, 38], -1), bubble(green, [14, 38, 10], [60, 38], 1),
  [-13, 0, 13].map((x) => soft(white, [[14 + x, 38, 17], 4])),
  [[-37, -3, 72], [-37, -15, 62]].map(([from, to, y]) => rod(white, [from, y, -5.4], [to, y, -5.4], 1.8)))

const along = unit([1, 0.42, 0.25])
const onBar = (way) => along.map((value, axis) => value * way + [0, 48, 0][axis])
export const weights = object(
  rod(steel, onBar(-40), onBar(40), 4.2),
  [-1, 1].flatMap((side) => [
    disc(iron, onBar(side * 17), onBar(side * 27), 22), disc(red, onBar(side * 27.5), onBar(side * 35), 17),
  ]))

export const stopwatch = object(
  facing(steel, [0, 44, 0], 34, 6), facing(white, [0, 44, 5], 29, 3),
  rod(steel, [0, 78, 0], [0, 86, 0], 4), rod(orange, [-7, 89, 0], [7, 89, 0], 4.4),
  rod(steel, [25, 70, 0], [30, 75, 0], 3.4),
  Array.from({ length: 12 }, (_, at) => [Math.sin(at * Math.PI / 6), Math.cos(at * Math.PI / 6)]).map(([x, y], at) =>
    rod(at % 3 ? paper : iron, [x * 25, 44 + y * 25, 8], [x * 22, 44 + y * 22, 8], 1)),
  wire(red, 1.8, [0, 44, 9.5], [11, 60, 9.5]), soft(iron, [[0, 44, 9.5], 3.2]))

const salad = [[-14, 17], [-2, 24], [13, 18], [22, 6], [-23, 5], [4, 10], [-9, 3], [14, -6]]
export const bowl = object(
  soft(orange, [[0, 41, 0], 29]), disc(orange, [0, 10, 0], [0, 17, 0], 14), disc(white, [0, 46, 0], [0, 51, 0], 31),
  soft('#5ea552', [[0, 47, 0], 27.5]),
  salad.map(([x, z], at) =>
    soft(['#7cc06a', red, '#7cc06a', '#f6d15e'][at % 4], [[x, 46 + Math.sqrt(740 - x * x - z * z), z], 5])),
  rod('#c58a4c', [14, 60, -6], [38, 88, -14], 2.2), soft('#c58a4c', [[38, 88, -14], 4.2]))

export const camera = object(
  box(iron, [0, 44, 0], [74, 48, 18], 5), box(steel, [0, 63, 0], [74.6, 11, 18.6], 4.5),
  box(steel, [2, 71, 0], [26, 14, 16], 4), disc(red, [-24, 66, 0], [-24, 72, 0], 4.5),
  facing(steel, [2, 42, 12], 19, 5), facing(iron, [2, 42, 16], 15.5, 4), facing(blue, [2, 42, 19], 10, 2.4),
  soft('#dceafa', [[-2, 46, 20.6], 2.2]), box('#fbe3a1', [27, 66, 8.5], [10, 6, 3], 1.2))

export const folder = object(
  box('#e39a3c', [0, 48, -6], [76, 54, 4], 2.4), box('#e39a3c', [-22, 77, -6], [30, 10, 4], 2.4),
  box(white, [3, 58, -1], [62, 50, 1.6], 0.7), box('#f3efe8', [-2, 55, 1.4], [62, 48, 1.6], 0.7),
  [72, 66].map((y, at) => rod(paper, [-27, y, 2.6], [at ? 2 : 18, y, 2.6], 1)),
  box('#fbb95c', [0, 40, 6], [78, 40, 4], 2.4))

export const magnifier = object(
  arc(iron, 4, [-8, 56, 0], 25), facing('#d4e8f7', [-8, 56, 0], 24, 1),
  soft(white, [[-19, 66, 2], 2.6], [[-13, 71, 2], 1.6]),
  rod(steel, [11, 37, 0], [17, 31, 0], 3.6), rod(orange, [19, 29, 0], [36, 12, 0], 5.2))

export const receipt = object(
  box(white, [0, 50, 0], [52, 76, 3], 1.4),
  [-21, -12.6, -4.2, 4.2, 12.6, 21].map((x) => rod(white, [x, 12, -1.2], [x, 12, 1.2], 4.3)),
  [76, 67, 58, 49].flatMap((y, at) => [
    rod(paper, [-18, y, 2], [-18 + [20, 14, 23, 17][at], y, 2], 1.7), rod(steel, [10, y, 2], [18, y, 2], 1.7),
  ]),
  rod(iron, [-18, 33, 2], [-4, 33, 2], 2.2), rod(green, [6, 33, 2], [18, 33, 2], 3))

export const bag = object(
  box(green, [0, 40, 0], [60, 56, 26], 4), [-7, 7].map((z) => arc(iron, 2.2, [0, 68, z], 13, [0, 0.5])),
  [-13, 13].map((x) => soft(iron, [[x, 60, 13], 2.4])), tick(white, [0, 38, 13.6], 10, 2.4))

export const card = object(
  box('#8fcdb4', [8, 62, -10], [72, 45, 3], 1.4), box(green, [-4, 44, 6], [72, 45, 3], 1.4),
  box(iron, [-4, 56, 7], [72.4, 8, 2.4], 0.3), box('#f6d15e', [-28, 40, 7.6], [13, 10, 2], 1),
  rod(white, [-34, 28, 8], [-8, 28, 8], 1.5),
  [14, 21].map((x, at) => facing(at ? orange : red, [x, 31, 7.4 + at / 2], 5.5, 1)))

export const padlock = object(
  [-15, 15].map((x) => rod(steel, [x, 50, 0], [x, 68, 0], 4.4)), arc(steel, 4.4, [0, 68, 0], 15, [0, 0.5]),
  box('#f6b73c', [0, 34, 0], [54, 44, 20], 6),
  facing(iron, [0, 38, 10], 5, 1), rod(iron, [0, 37, 10.6], [0, 27, 10.6], 2.3))

export const clapper = object(
  box(iron, [0, 38, 0], [76, 46, 6], 3), box(white, [0, 66, 0], [76, 11, 6.4], 1.6),
  [-27, -9, 9, 27].map((x) => box(iron, [x, 66, 0.3], [9, 10.6, 6.6], 0.5)),
  rod(iron, [-34, 76, 0], [34, 93, 0], 5),
  [0.16, 0.42, 0.68, 0.92].map((share) =>
    rod(white, [-34 + 68 * share - 2, 75.5 + 17 * share, 0], [-34 + 68 * share + 3, 76.8 + 17 * share, 0], 5.4)),
  soft(red, [[-6, 46, 4], 3], [[-6, 30, 4], 3], [[8, 38, 4], 3]))

export const clipboard = object(
  box('#c58a4c', [0, 48, -2], [60, 78, 4], 2.4), box(white, [0, 45, 1], [51, 68, 1.6], 0.7),
  box(steel, [0, 84, 2], [24, 9, 6], 2.4), arc(steel, 1.8, [0, 90, 2], 5),
  [64, 47, 30].flatMap((y, at) => [
    tick(at < 2 ? green : paper, [-15, y, 3], 4.4, 1.8), rod(paper, [-4, y, 2.6], [at === 1 ? 10 : 18, y, 2.6], 1.9),
  ]))

export const phone = object(
  box(iron, [0, 50, 0], [46, 84, 7], 3.4), box(white, [0, 50, 3], [40, 76, 2], 0.9),
  facing(green, [0, 52, 4.6], 15, 1.6),
  rod(white, [0, 60, 7], [0, 45, 7], 2.2), wire(white, 2.2, [-7, 51, 7], [0, 44.5, 7], [7, 51, 7]),
  rod(paper, [-9, 24, 4.6], [9, 24, 4.6], 1.8))

export const cone = object(
  box(iron, [0, 12, 0], [48, 10, 48], 4), rod(orange, [0, 24, 0], [0, 84, 0], 16, 4.6),
  [[36, 46, 14.2, 12.3], [59, 67, 9.9, 8.4]].map(([low, high, wide, narrow]) =>
    rod(white, [0, low, 0], [0, high, 0], wide, narrow)))

export const carton = object(
  box('#d9a066', [0, 32, 0], [62, 42, 44], 1.6), box('#8a5a30', [0, 52, 0], [57, 4, 39], 0.4),
  [-1, 1].map((side) => board('#e7b47d', [side * 31, 52, 0], [side * 48, 62, 0], 21, 0.9)),
  box('#f2d9b8', [0, 32, 21.4], [12, 42.4, 1.6], 0.3),
  soft(red, [[-13, 62, 4], 11]), soft('#f6d15e', [[10, 58, 8], 8]), soft(green, [[6, 70, -8], 12]))

export const scales = object(
  box('#8fcdb4', [0, 48, 0], [78, 78, 12], 5.5), facing(white, [0, 64, 5.4], 18, 2),
  [-3, -2, -1, 0, 1, 2, 3].map((at) => [Math.sin(at * 0.42), Math.cos(at * 0.42)]).map(([x, y]) =>
    rod(iron, [x * 14.5, 64 + y * 14.5, 7.4], [x * 12, 64 + y * 12, 7.4], 0.9)),
  wire(red, 1.5, [0, 62, 8.4], [6, 72, 8.4]), soft(iron, [[0, 62, 8.4], 2.6]),
  [-1, 1].map((side) => box(green, [side * 17, 28, 5.6], [24, 26, 3], 1.4)))

export const tape = object(
  box('#f6d15e', [19, 62, 2], [15, 64, 1.8], 0.8),
  Array.from({ length: 12 }, (_, at) => 45 + at * 4).map((y, at) =>
    rod(iron, [12.5, y, 3.4], [at % 3 ? 16 : 20, y, 3.4], 0.8)),
  box(steel, [19, 94, 2], [17, 4, 4], 1),
  box(orange, [0, 28, 0], [62, 40, 24], 9),
  facing(white, [-8, 28, 12], 13, 1.6), facing(orange, [-8, 28, 13.4], 5, 1.6))
