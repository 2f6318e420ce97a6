import type { BlockItem, RestItem, SimpleItem, SupersetItem } from '@/collections/workouts'
import { catalogue } from '@/server/training/catalogue'

/** Creates the items of a workout from exercises of the shared catalogue. */

function known(name: string) {
  const exercise = catalogue.find((each) => each.name === name)
  if (!exercise) throw new Error(`The catalogue has no exercise ${name}`)
  return exercise
}

let count = 0

export function simple(name: string, sets: number, target: string, rest: number, notes = ''): SimpleItem {
  const { _id, images } = known(name)
  return {
    type: 'simple', exerciseId: _id, name_provisional: name, url_provisional: false, images_provisional: images,
    sets, target, notes, rest: String(rest), status: 'pending',
  }
}

export const superset = (rounds: number, ...members: [name: string, target: string, rest: number][]): SupersetItem => ({
  type: 'superset', exerciseId: `superset${++count}`, rounds, status: 'pending',
  supersetExercises: members.map(([name, target, rest]) => ({
    supersetExerciseId: known(name)._id, supersetName_provisional: name, supersetUrl_provisional: false,
    supersetImages_provisional: known(name).images, supersetTarget: target, supersetRest: String(rest),
  })),
})

export const rest = (seconds: number): RestItem =>
  ({ type: 'rest', exerciseId: `rest${++count}`, rest: String(seconds), status: 'pending' })

export const block = (titleBlock: string): BlockItem =>
  ({ type: 'block', blockId: `block${++count}`, titleBlock, status: 'pending' })
