import { workoutCompliance } from '@/both/training/items'
import type { EventWorkout, ResultCardio, ResultTime } from '@/collections/calEvents'
import type { ItemResult, Workout, WorkoutItem } from '@/collections/workouts'

/** Results that clients have logged. They get a little better every fortnight. */

/** Kilograms that clients lift now. The other exercises need no weight. */
const loads: Record<string, number> = {
  'Sentadilla goblet': 22, 'Hip thrust': 60, 'Zancadas caminando': 12, 'Press de banca': 40, 'Remo con mancuerna': 18,
  'Press militar': 24, 'Jalón al pecho': 38, 'Curl martillo': 10, 'Extensión de tríceps en polea': 20,
  'Kettlebell swing': 16, 'Paseo del granjero': 20,
}

const comments = ['', 'Muy buena sesión, he subido peso.', '', '', 'Hoy me ha costado: dormí poco.', '']

export const lasting = (minutes: number): ResultTime =>
  ({ hours: String(Math.floor(minutes / 60)), minutes: String(minutes % 60), seconds: '0' })

export function loggedWorkout(workout: Workout, daysAgo: number): EventWorkout {
  const sets = (name: string, count: number | string, target: string): ItemResult => {
    const load = loads[name]
    const weight = load ? String(load - Math.floor(daysAgo / 14) * (load > 30 ? 2 : 1)) : '0'
    const reps = (set: number) => String(parseInt(target) - (load && set === Number(count) - 1 ? daysAgo % 3 : 0))
    return { sets: Array.from({ length: Number(count) }, (_, set) => ({ reps: reps(set), weight })) }
  }
  const comment = comments[daysAgo % comments.length] ?? ''
  const wasTired = comment.includes('costado')
  const exercises = workout.exercises.map((item, index, all): WorkoutItem => {
    if (item.type === 'block' || item.type === 'rest') return item
    if (wasTired && index === all.length - 1) return { ...item, status: 'missed' }
    if (item.type === 'simple') {
      return { ...item, status: 'completed', result: sets(item.name_provisional, item.sets, item.target) }
    }
    const supersetExercises = item.supersetExercises.map((member) =>
      ({ ...member, result: sets(member.supersetName_provisional, item.rounds, member.supersetTarget) }))
    return { ...item, status: 'completed', supersetExercises }
  })
  const resultGeneral = {
    comments: comment,
    rpe: wasTired ? '9' : String(7 + (daysAgo % 2)),
    time: lasting(42 + (daysAgo % 17)),
    compliance: workoutCompliance(exercises),
  }
  return { ...workout, exercises, resultGeneral }
}

export const loggedCardio = (kilometres: number, minutes: number, daysAgo: number): ResultCardio => ({
  target: { distance: String(kilometres), calories: String(kilometres * 62), time: lasting(minutes + (daysAgo % 4)) },
  comments: daysAgo % 3 === 1 ? 'Buenas sensaciones de principio a fin.' : '',
  rpe: '6',
})
