import type { BlockItem, RestItem, SimpleItem, SupersetItem } from '@/collections/workouts'
import { catalogue } from '@/server/training/catalogue'

/** The items of a workout, from exercises of the shared catalogue. */

function idOf(name: string): string {
  const exercise = catalogue.find((known) => known.name === name)
  if (!exercise) throw new Error(`The catalogue has no exercise ${name}`)
  return exercise._id
}

let count = 0

export const simple = (name: string, sets: number, target: string, rest: number, notes = ''): SimpleItem => ({
  type: 'simple', exerciseId: idOf(name), name_provisional: name, url_provisional: false, images_provisional: false,
  sets, target, notes, rest: String(rest), status: 'pending',
})

export const superset = (rounds: number, ...members: [name: string, target: string, rest: number][]): SupersetItem => ({
  type: 'superset', exerciseId: `superset${++count}`, rounds, status: 'pending',
  supersetExercises: members.map(([name, target, rest]) => ({
    supersetExerciseId: idOf(name), supersetName_provisional: name, supersetUrl_provisional: false,
    supersetImages_provisional: false, supersetTarget: target, supersetRest: String(rest),
  })),
})

export const rest = (seconds: number): RestItem =>
  ({ type: 'rest', exerciseId: `rest${++count}`, rest: String(seconds), status: 'pending' })

export const block = (titleBlock: string): BlockItem =>
  ({ type: 'block', blockId: `block${++count}`, titleBlock, status: 'pending' })
