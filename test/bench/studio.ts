import { bodyWeightId } from '@/both/evolution/metrics'
import type { New } from '@/both/platform/store'
import type { Client } from '@/collections/clients'
import { daysFromNow, midnight } from '@/server/demo/days'
import { loggedWorkout } from '@/server/demo/planning/results'
import { simple } from '@/server/demo/training/items'
import { catalogue } from '@/server/training/catalogue'
import { startTestServer, testMember } from '../server/support'

/** Starts a server with the built page, on the embedded database unless another is named, and signs a trainer in. */
export async function startStudio({ idle = true, database = '' } = {}) {
  const server = await startTestServer({ page: 'build/page', idle }, { DATABASE_URL: database, MAIL_URL: '' })
  const { db } = server.services
  const trainer = await testMember(server, 'professional', 'Laura')
  const members = [trainer]
  /** The fields that all items of the trainer's library have. */
  const authored = {
    owner: trainer.id, team: trainer.id, ownerName: 'Laura Gil', public: false, removed: false,
    createdAt: daysFromNow(0), updatedAt: daysFromNow(0),
  }

  async function newClient(record: object = {}) {
    const subscriptionData = { professionalId: trainer.id }
    const client = await testMember(server, 'client', 'Marta', { subscriptionData, ...record })
    members.push(client)
    return client
  }

  async function addExercises(count: number): Promise<void> {
    for (let index = 0; index < count; index++) {
      const { name, tags, description } = catalogue[index % catalogue.length]!
      await db.exercises.insert({ ...authored, name: `${name} ${index}`, tags, description, url: false, images: false })
    }
  }

  /** Adds the same completed workout of 16 exercises on each of the last `days` days, and returns that workout. */
  async function addHistory(clientId: string, days: number) {
    const exercises = catalogue.slice(0, 16).map(({ name, description }) => simple(name, 4, '10 reps', 60, description))
    const workout = await db.workouts.insert({ ...authored, name: 'Pierna y glúteo', description: '', exercises })
    for (let daysAgo = 0; daysAgo < days; daysAgo++) {
      const date = daysFromNow(-daysAgo)
      await db.calEvents.insert({
        clientId, type: 'workout', title: workout.name, workout: loggedWorkout(workout, daysAgo % 100),
        date, completed: true, commented: true, removed: false, createdAt: date,
      })
    }
    return workout
  }

  /** Adds daily workouts for the last two years and the next 12 weeks: a cycle of four, with eight exercises each. */
  async function addTwoYears(clientId: string): Promise<void> {
    const workouts = await Promise.all([0, 1, 2, 3].map((index) =>
      db.workouts.insert({
        ...authored, name: `Día ${index + 1}`, description: '',
        exercises: catalogue.slice(8 * index, 8 * index + 8)
          .map(({ name }) => simple(name, 4, '10 reps', 60, 'Despacio.')),
      })))
    for (let day = -750; day < 84; day++) {
      const workout = workouts[Math.abs(day) % 4]!
      await db.calEvents.insert({
        clientId, type: 'workout', title: workout.name, date: midnight(day), completed: day < 0, removed: false,
        workout: day < 0 ? loggedWorkout(workout, -day % 100) : workout, createdAt: midnight(day),
      })
    }
  }

  async function close(): Promise<void> {
    for (const member of members) member.close()
    await server.close()
  }

  return { server, db, trainer, authored, newClient, addExercises, addHistory, addTwoYears, close }
}

/** Returns the record of a client as it is after a year. */
export function trainedForAYear(trainerId: string, index: number): New<Client> {
  const at = (day: number) => new Date(Date.UTC(2026, 0, 1 + day)).toISOString()
  const questions = Array.from({ length: 15 }, (_, question) =>
    ({ question: `¿Pregunta ${question}?`, answer: 'Una respuesta de algunas palabras' }))
  const weights = Array.from({ length: 52 }, (_, week) => ({ t: at(week * 7), y: '70.5' }))
  return {
    userId: `user${index}`,
    createdAt: at(index % 300),
    tags: ['Online', `Grupo ${index % 20}`],
    personalData: {
      name: `Marta ${index}`, surname: 'Ruiz', email: `marta${index}@example.com`, birthdate: at(0),
      notes: 'Correr una media maratón',
      parQ: ['no', 'no', 'no', 'no', 'no', 'no', 'no'], initialForm: questions, initialFormCompleted: true,
    },
    subscriptionData: {
      professionalId: trainerId, collaboratorId: [trainerId], status: 'active', planActive: true, plan_name: 'Online',
      mode: 'remote',
      compliance: { day: 100, week: index % 100, month: 50, lastCalEventCompleted: at(index % 365) },
    },
    evolution: {
      height: '170', goalText: '',
      metrics: [{ id: bodyWeightId, name: 'Peso corporal', unit: 'kg', data: weights }],
    },
  }
}
