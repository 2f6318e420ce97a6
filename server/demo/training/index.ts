import type { Professional } from '@/collections/professionals'
import type { Exercise, Workout, WorkoutItem } from '@/collections/workouts'
import { daysFromNow, opened } from '../days'
import { records } from '../records'
import { exercises } from './exercises'

/** The shared catalogue, and Laura's workouts. */
export default records(async ({ db, laura }) => {
  const catalogue = await Promise.all(exercises.map(([name, tags, description]) =>
    db.exercises.insert({
      name, tags, description, url: false, images: false,
      ownerName: 'Korvana', public: true, removed: false, createdAt: opened, updatedAt: opened,
    })))
  return Promise.all(workoutPlans.map((plan) => db.workouts.insert(workout(plan, catalogue, laura))))
})

const workoutPlans = [
  {
    name: 'Pierna y glúteo',
    description: 'Calienta cinco minutos antes de empezar.',
    exercises: ['Sentadilla goblet', 'Hip thrust', 'Zancada', 'Elevación de talones'],
  },
  {
    name: 'Empuje y tirón',
    description: 'Deja una o dos repeticiones en reserva.',
    exercises: ['Press de banca', 'Remo con mancuerna', 'Press militar', 'Jalón al pecho'],
  },
  {
    name: 'Core en casa',
    description: 'Solo necesitas una esterilla.',
    exercises: ['Plancha', 'Dead bug', 'Plancha lateral', 'Puente de glúteo'],
  },
]

function workout(
  plan: (typeof workoutPlans)[number],
  catalogue: Exercise[],
  { _id, personalData }: Professional,
): Omit<Workout, '_id'> {
  const items = plan.exercises.map((name): WorkoutItem => {
    const exercise = catalogue.find((known) => known.name === name)
    if (!exercise) throw new Error(`The catalogue has no exercise ${name}`)
    return {
      type: 'simple', exerciseId: exercise._id, name_provisional: name, url_provisional: false,
      images_provisional: false,
      sets: 3, target: '12', rest: '60', status: 'pending',
    }
  })
  return {
    name: plan.name, description: plan.description, exercises: items,
    owner: _id, ownerName: `${personalData.name} ${personalData.surname}`, team: _id,
    public: false, removed: false, createdAt: daysFromNow(-60), updatedAt: daysFromNow(-60),
  }
}
