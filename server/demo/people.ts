import type { ClientSubscription } from '@/collections/clients'
import { daysFromNow } from './days'
import { chosenPlan } from './payments/sales'

export const trainerEmails = { laura: 'laura@vidal.example', diego: 'diego@vidal.example' }

export interface DemoClient {
  name: string
  surname: string
  gender: 'male' | 'female'
  birthdate: string
  goal: string
  tags: string[]
  /** Kilograms, from the first check to the last. */
  weights?: number[]
  height: string
  trainers: (keyof typeof trainerEmails)[]
  plan: Partial<ClientSubscription>
  /** Percentage of completed tasks. Missing if none were ever planned. */
  diligence?: number
  /** Days since the last task was done. */
  active?: number
}

/** Returns the name in lower case and without accents, for email addresses and files. */
export const plainName = ({ name }: Pick<DemoClient, 'name'>) => name.toLowerCase().normalize('NFD').replace(/[^a-z]/g, '')
export const emailOf = (person: Pick<DemoClient, 'name'>) => `${plainName(person)}@cliente.example`

const active = (startedDaysAgo: number): Partial<ClientSubscription> => ({
  status: 'active',
  planActive: true,
  planActiveDate: daysFromNow(-startedDaysAgo),
  start_date: daysFromNow(-startedDaysAgo),
  current_period_end: daysFromNow(30 - (startedDaysAgo % 30)),
})

const online = chosenPlan('Online')
const personal = chosenPlan('Personal')
const guest: Partial<ClientSubscription> = { status: 'activeGuest', plan_name: 'Invitado' }

/** A client for each state that a trainer meets. */
export const demoClients: DemoClient[] = [
  {
    name: 'Marta', surname: 'Ruiz', gender: 'female', birthdate: '1991-04-12', height: '167',
    goal: 'Correr una media maratón',
    tags: ['Running', 'Online'], trainers: ['laura'],
    weights: [71.2, 70.5, 70.1, 69.2, 69.4, 68.4, 67.6, 66.9, 66.1, 65.8],
    diligence: 87, active: 1,
    plan: { ...online, ...active(140), mode: 'remote' },
  },
  {
    name: 'Javier', surname: 'Molina', gender: 'male', birthdate: '1984-09-30', height: '181', goal: 'Perder 8 kg',
    tags: ['Pérdida de peso', 'Presencial'], trainers: ['laura', 'diego'],
    weights: [98.5, 97.1, 96.2, 94.8, 93.1, 92.4],
    diligence: 69, active: 2,
    plan: { ...personal, ...active(95), mode: 'presential' },
  },
  {
    name: 'Carmen', surname: 'Ortega', gender: 'female', birthdate: '1962-01-18', height: '160',
    goal: 'Ganar fuerza y cuidar la espalda',
    tags: ['Presencial'], weights: [64.1, 63.8, 63.9, 63.5, 63.2, 63, 63.4, 63.1], trainers: ['diego'],
    diligence: 91, active: 0,
    plan: { ...personal, ...active(210), mode: 'hybrid' },
  },
  {
    name: 'Pablo', surname: 'Serrano', gender: 'male', birthdate: '1998-07-05', height: '176',
    goal: 'Ganar masa muscular',
    tags: ['Hipertrofia', 'Online'], weights: [70.2, 71.5, 72.9, 73.8], trainers: ['diego'],
    diligence: 33, active: 2,
    plan: { ...online, ...active(61), mode: 'remote' },
  },
  {
    name: 'Lucía', surname: 'Navarro', gender: 'female', birthdate: '1995-11-23', height: '171',
    goal: 'Volver a entrenar tras el parto',
    tags: ['Online'], trainers: ['laura'],
    plan: {
      ...online,
      status: 'active',
      planActive: false,
      start_date: daysFromNow(-1),
      current_period_end: daysFromNow(29),
    },
  },
  {
    name: 'Andrés', surname: 'Gil', gender: 'male', birthdate: '1979-03-02', height: '178', goal: 'Moverme más',
    tags: [], trainers: ['laura'], diligence: 69, active: 7,
    plan: { ...guest, mode: 'remote', waitingForOfferedPlan: true, offeredPlans: [{ plan: 'plan1' }] },
  },
  {
    name: 'Nuria', surname: 'Campos', gender: 'female', birthdate: '1988-06-14', height: '164',
    goal: 'Preparar una oposición',
    tags: ['Oposición'], trainers: [], plan: guest,
  },
  {
    name: 'Iván', surname: 'Prieto', gender: 'male', birthdate: '2001-12-09', height: '183',
    goal: 'Ganar masa muscular',
    tags: ['Hipertrofia'], trainers: [], plan: { ...online, ...active(2) },
  },
  {
    name: 'Elena', surname: 'Vega', gender: 'female', birthdate: '1990-08-27', height: '169', goal: 'Tonificar',
    tags: ['Online'], trainers: ['laura'], diligence: 60, active: 4,
    plan: { ...online, ...active(80), cancel_at_period_end: true, canceled_at: daysFromNow(-3), canceledBy: 'Cliente' },
  },
  {
    name: 'Raúl', surname: 'Herrero', gender: 'male', birthdate: '1986-02-11', height: '174', goal: 'Correr 10 km',
    tags: ['Running'], trainers: ['diego'], diligence: 40, active: 8,
    plan: { ...online, ...active(122), status: 'past_due' },
  },
  {
    name: 'Silvia', surname: 'Cano', gender: 'female', birthdate: '1975-05-20', height: '158',
    goal: 'Dormir mejor y tener más energía',
    tags: [], trainers: ['laura'], diligence: 20, active: 25,
    plan: {
      ...personal, ...active(300), status: 'canceled', current_period_end: daysFromNow(-10),
      cancel_at_period_end: true, canceled_at: daysFromNow(-40), canceledBy: 'Entrenador',
    },
  },
  {
    name: 'Óscar', surname: 'Rey', gender: 'male', birthdate: '1993-10-03', height: '180', goal: 'Preparar un triatlón',
    tags: ['Running'], trainers: ['laura'], active: 75, plan: { ...guest, archived: true },
  },
]
