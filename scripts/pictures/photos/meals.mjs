// Photos for the meals of a day, by the names that the screens use.
import { arc, facing, object, tones } from './alone.mjs'
import { disc, rod, soft } from './scene.mjs'

const { white, red, orange, blue } = tones
const brown = '#7b4a2d'

export const breakfast = object(
  disc(white, [0, 10, 0], [0, 15, 0], 40), disc(orange, [0, 16, 0], [0, 62, 0], 27), arc(orange, 4, [29, 40, 0], 13),
  disc('#fff3dc', [0, 60, 0], [0, 63, 0], 27.4), disc(brown, [0, 61, 0], [0, 64, 0], 22.5))

export const snack = object(
  soft(red, [[-6, 38, 0], 28], [[6, 38, 0], 28], [[0, 29, 0], 23]), rod(brown, [0, 60, 0], [4, 78, 0], 2.4),
  soft('#5ea552', [[8, 74, 0], 2.4], [[19, 80, 2], 6], [[30, 80, 3], 1.6]))

export const dinner = object(
  disc('#6369d1', [0, 8, 0], [0, 14, 0], 17), disc('#6369d1', [0, 13, 0], [0, 48, 0], 34),
  disc(white, [0, 46, 0], [0, 50, 0], 35.4), disc('#f5993d', [0, 48, 0], [0, 51.4, 0], 30),
  [[-14, 4], [-4, 12], [8, 2], [15, 10], [-2, -8]].map(([x, z]) =>
    soft('#5ea552', [[x, 51.6, z], 2.6], [[x + 5, 51.6, z - 2], 1.4])),
  rod('#c58a4c', [8, 52, -4], [27, 74, -10], 2.4), soft('#c58a4c', [[27, 74, -10], 4.6]))

export const shake = object(
  disc('#f58fa9', [0, 10, 0], [0, 66, 0], 21), disc(white, [0, 56, 0], [0, 68, 0], 22),
  disc(blue, [0, 67, 0], [0, 77, 0], 24), rod(orange, [5, 76, 0], [9, 85, 0], 3))

export const plate = object(
  facing(white, [0, 48, 0], 42, 3), facing('#e6efe1', [0, 48, 1.6], 32, 2.4),
  [[-8, 68], [-18, 62], [-12, 55], [-22, 50], [-4, 59]].map(([x, y]) => soft('#5ea552', [[x, y, 6], 6.5])),
  [[6, 68], [14, 63], [21, 56], [9, 58], [16, 51], [24, 48], [6, 50]].map(([x, y]) => soft('#f7c948', [[x, y, 6], 4])),
  soft('#f0784f', [[-13, 34, 5], 7], [[4, 31, 5], 8], [[15, 37, 5], 5]))
