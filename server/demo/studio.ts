import { bodyWeightId } from '@/both/evolution'
import type { New } from '@/both/store'
import type { CalEvent, EventWorkout } from '@/collections/calEvents'
import type { Client } from '@/collections/clients'
import type { ImageMeta } from '@/collections/files'
import type { Professional, ProfessionalPersonalData } from '@/collections/professionals'
import { now, type Instant } from '@/collections/types'
import type { Exercise, Workout, WorkoutItem } from '@/collections/workouts'
import { hashPassword } from '../accounts/passwords'
import type { Role } from '../database/documents'
import { newId, type ServerStore } from '../database/store'
import type { Services } from '../services'
import { shareAndReport } from './activity'
import { daysFromNow } from './days'
import { exercises } from './exercises'
import { storePicture } from './files'
import { invitationsOf } from './invitations'
import { demoClients, emailOf, plainName, trainerEmails, type DemoClient } from './people'
import { formsOf, formTemplates } from './questionnaires'
import { plans, products, purchasesOf } from './sales'

interface DemoPerson {
  email: string
  /** What the person is in the studio. */
  who: string
}

const weight = { id: bodyWeightId, name: 'Peso corporal', unit: 'kg' }

/** When the studio began to work with Korvana. */
const opened = daysFromNow(-320)

/** Fills the store with Laura Vidal's studio and the shared catalogue, and tells who can sign in. */
export async function fillStudio(services: Services, password: string): Promise<DemoPerson[]> {
  const { db } = services
  const hashed = await hashPassword(password)

  async function account(email: string, role: Role): Promise<string> {
    const stored = await db.accounts.insert({ email, emailKey: email, password: hashed, roles: [role], createdAt: opened, logins: [] })
    return stored._id
  }

  const catalogue = await Promise.all(exercises.map(([name, tags, description]) =>
    db.exercises.insert({
      name, tags, description, url: false, images: false,
      ownerName: 'Korvana', public: true, removed: false, createdAt: opened, updatedAt: opened,
    })))

  const [team, diegoId] = [newId(), newId()]
  const picture = (file: string, of: Pick<ImageMeta, 'professionalId' | 'clientId'>, type: ImageMeta['type'] = 'profilePhoto') =>
    storePicture(services, file, { type, team, createdAt: opened, ...of })
  const images = {
    profileId: await picture('laura.jpg', { professionalId: team }),
    logoId: await picture('logo-vidal.png', { professionalId: team }, 'logo'),
  }
  const invitations = await Promise.all(invitationsOf(team).map((invitation) => db.guests.insert(invitation)))
  const laura = await db.professionals.insert({
    _id: team,
    ...owner(await account(trainerEmails.laura, 'professional'), images),
  })
  const diego = await db.professionals.insert({
    _id: diegoId,
    guestId: invitations.find(({ email }) => email === trainerEmails.diego)?._id,
    ...collaborator(await account(trainerEmails.diego, 'collaborator'), team, await picture('diego.jpg', { professionalId: diegoId })),
  })
  const trainers = { laura, diego }

  const onSale = await Promise.all(products.map((product) => db.addons.insert({ ...product, professionalId: team })))
  const clients = await Promise.all(demoClients.map(async (person) => {
    const clientId = newId()
    const assigned = person.trainers.map((name) => trainers[name])
    const { subscriptionData, ...record } = client(person, team, assigned.map(({ _id }) => _id))
    return db.clients.insert({
      _id: clientId,
      userId: await account(emailOf(person), 'client'),
      imgId: await picture(`${plainName(person)}.jpg`, { clientId }),
      subscriptionData: { ...subscriptionData, ...purchasesOf(person.name, assigned[0] ?? laura, onSale) },
      ...record,
    })
  }))

  const workouts = await Promise.all(workoutPlans.map((plan) => db.workouts.insert(workout(plan, catalogue, laura))))
  const planned = demoClients.flatMap(({ weights, active }, index) =>
    weights ? weekOf(clients[index]!, workouts, laura.userId, active === 0) : [],
  )
  await Promise.all(planned.map((event) => db.calEvents.insert(event)))
  await greet(db, laura, clients[0]!)
  await shareAndReport(services, [laura, diego], clients)

  return [
    { email: trainerEmails.laura, who: 'Laura Vidal, entrenadora' },
    { email: trainerEmails.diego, who: 'Diego Soler, colaborador' },
    ...demoClients.slice(0, 2).map((person) => ({ email: emailOf(person), who: `${person.name} ${person.surname}, cliente` })),
  ]
}

function owner(userId: string, images: ProfessionalPersonalData['images']): Omit<Professional, '_id'> {
  return {
    userId,
    personalData: {
      name: 'Laura', surname: 'Vidal', email: trainerEmails.laura, phone: '600 123 456', birthdate: '1987-03-21',
      description: 'Entrenadora personal y nutricionista deportiva. Te ayudo a entrenar con cabeza y a disfrutarlo.',
      business: 'Estudio Vidal', businessNumber: '6-15', subdomain: 'vidal',
      colorBackground: '#0f766e', colorText: '#ffffff', images,
    },
    subscriptionData: { mode: 'hybrid', compliance: { day: 70, week: 72, month: 68 }, lastActivity: now() },
    preferences: {
      chat: { withAll: 'yes', welcomeMsg: '¡Hola! Soy Laura. Escríbeme por aquí siempre que lo necesites.' },
      print: { workout: true, nutriPlan: true },
      notify: { calEvent: true },
    },
    bookingPreferences: { bookSince: 'week' },
    customMetrics: [{ id: 'pulso', name: 'Frecuencia cardiaca en reposo', unit: 'ppm', date: daysFromNow(-300) }],
    clientTags: [...new Set(demoClients.flatMap(({ tags }) => tags))].sort(),
    exerciseTags: [...new Set(exercises.flatMap(([, tags]) => tags))],
    forms: formTemplates,
    paymentsData: { products: plans, maxActiveClients: -1 },
    consents: { terms: true, updateDate: opened },
    createdAt: opened,
  }
}

function collaborator(userId: string, teamProfessional: string, profileId?: string): Omit<Professional, '_id'> {
  return {
    userId,
    personalData: {
      name: 'Diego', surname: 'Soler', email: trainerEmails.diego, phone: '600 654 321', birthdate: '1992-10-08',
      description: 'Entrenador de fuerza.', images: { profileId },
    },
    subscriptionData: { teamProfessional, mode: 'presential', compliance: { day: 60, week: 65, month: 62 }, lastActivity: now() },
    calculatedClients: { activeClientsPay: demoClients.filter(({ trainers }) => trainers.includes('diego')).length, activeClientsGuest: 0 },
    consents: { terms: true, updateDate: daysFromNow(-200) },
    createdAt: daysFromNow(-200),
  }
}

function client(person: DemoClient, professionalId: string, collaboratorId: string[]): Omit<Client, '_id' | 'userId'> {
  const { weights = [], compliance: [day, week, month], active } = person
  const checks = weights.map((kilograms, index) => ({ t: daysFromNow(14 * (index - weights.length)), y: String(kilograms) }))
  return {
    tags: person.tags,
    subscriptionData: {
      status: 'activeGuest',
      plan_name: 'Invitado',
      ...person.plan,
      professionalId,
      collaboratorId,
      compliance: { day, week, month, lastCalEventCompleted: active === undefined ? undefined : daysFromNow(-active) },
    },
    personalData: {
      name: person.name, surname: person.surname, email: emailOf(person), gender: person.gender,
      phone: `600 000 ${person.height}`,
      birthdate: `${person.birthdate}T00:00:00.000Z`,
      notes: `Objetivo en formulario de registro: ${person.goal}`,
      parQ: ['no', 'no', 'no', 'no', person.name === 'Carmen' ? 'si' : 'no', 'no', 'no'],
      ...formsOf(person.name),
    },
    evolution: {
      height: person.height,
      goalText: person.goal,
      metrics: [{ ...weight, data: checks, ...(checks.length && { current: checks.at(-1)!.y, updatedAt: checks.at(-1)!.t }) }],
    },
    consents: { terms: true, updateDate: daysFromNow(-100) },
    createdAt: person.plan.start_date ?? daysFromNow(-20),
  }
}

const workoutPlans = [
  { name: 'Pierna y glúteo', description: 'Calienta cinco minutos antes de empezar.', exercises: ['Sentadilla goblet', 'Hip thrust', 'Zancada', 'Elevación de talones'] },
  { name: 'Empuje y tirón', description: 'Deja una o dos repeticiones en reserva.', exercises: ['Press de banca', 'Remo con mancuerna', 'Press militar', 'Jalón al pecho'] },
  { name: 'Core en casa', description: 'Solo necesitas una esterilla.', exercises: ['Plancha', 'Dead bug', 'Plancha lateral', 'Puente de glúteo'] },
]

function workout(plan: (typeof workoutPlans)[number], catalogue: Exercise[], { _id, personalData }: Professional): Omit<Workout, '_id'> {
  const items = plan.exercises.map((name): WorkoutItem => {
    const exercise = catalogue.find((known) => known.name === name)
    if (!exercise) throw new Error(`The catalogue has no exercise ${name}`)
    return {
      type: 'simple', exerciseId: exercise._id, name_provisional: name, url_provisional: false, images_provisional: false,
      sets: 3, target: '12', rest: '60', status: 'pending',
    }
  })
  return {
    name: plan.name, description: plan.description, exercises: items,
    owner: _id, ownerName: `${personalData.name} ${personalData.surname}`, team: _id,
    public: false, removed: false, createdAt: daysFromNow(-60), updatedAt: daysFromNow(-60),
  }
}

/** What the client does from the day before yesterday on; some have trained today already. */
function weekOf({ _id: clientId }: Client, workouts: Workout[], professionalId: string, hasTrained: boolean): New<CalEvent>[] {
  const isDone = (day: number) => day < 0 || (day === 0 && hasTrained)
  const common = (day: number) => ({
    clientId, professionalId, date: midnight(day), completed: isDone(day), removed: false, createdAt: daysFromNow(-7),
  })
  const planned = workouts.map((workout, index): New<CalEvent> => {
    const day = index * 2 - 2
    return { ...common(day), type: 'workout', title: workout.name, workout: isDone(day) ? done(workout) : workout }
  })
  return [
    ...planned,
    { ...common(1), type: 'cardio', title: 'Correr', activity: 'Running', cardioText: '5 km a ritmo suave' },
    { ...common(4), type: 'bodyStats', title: 'Métricas personales' },
  ]
}

const done = (workout: Workout): EventWorkout => ({
  ...workout,
  exercises: workout.exercises.map((item) => (item.type === 'block' ? item : { ...item, status: 'completed' })),
  resultGeneral: { comments: 'Muy buena sesión', rpe: '7', time: { hours: '0', minutes: '48', seconds: '0' }, compliance: 100 },
})

async function greet(db: ServerStore, trainer: Professional, trainee: Client): Promise<void> {
  const lines: [from: string, to: string, content: string][] = [
    [trainer._id, trainee._id, '¡Hola, Marta! ¿Qué tal las piernas después del lunes?'],
    [trainee._id, trainer._id, 'Con agujetas, pero contenta. ¡Mañana salgo a correr!'],
  ]
  const at = (index: number) => new Date(Date.now() - (lines.length - index) * 600_000).toISOString()
  await Promise.all(lines.map(([from, to, content], index) =>
    db.messages.insert({ content, from: { _id: from }, to: { _id: to }, createdAt: at(index), seen: index === 0 })))
  await db.conversations.insert({
    clientId: trainee._id, clientName: 'Marta Ruiz', clientRead: true,
    professionalId: trainer._id, professionalName: 'Laura Vidal', professionalRead: false,
    lastMessageText: lines.at(-1)![2], lastMessageDate: at(lines.length - 1), updatedAt: at(lines.length - 1), active: true,
  })
}

function midnight(daysFromToday: number): Instant {
  const date = new Date()
  date.setHours(0, 0, 0, 0)
  date.setDate(date.getDate() + daysFromToday)
  return date.toISOString()
}
