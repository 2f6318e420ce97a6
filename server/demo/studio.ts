import { bodyWeightId } from '@/both/evolution/metrics'
import { catalogueTags } from '@/both/training/tags'
import type { Client } from '@/collections/clients'
import type { ImageMeta } from '@/collections/files'
import { nothingMissed, type Role } from '@/collections/people'
import type { Professional, ProfessionalPersonalData } from '@/collections/professionals'
import { now } from '@/collections/types'
import { hashPassword } from '@/server/account/passwords'
import { newId } from '@/server/platform/database/store'
import type { Services } from '@/server/platform/services'
import { invitationsOf } from './clients/invitations'
import { daysFromNow, studioStart } from './days'
import { restingPulse } from './evolution/checks'
import { storePicture } from './files'
import { formsOf, formTemplates } from './forms/questionnaires'
import { plans, products, purchasesOf } from './payments/sales'
import type { StandIn } from './payments/standIn/standIn'
import { type DemoClient, demoClients, emailOf, plainName, trainerEmails } from './people'
import type { Records, Studio } from './records'

interface DemoPerson {
  email: string
  /** Name and role, as they are printed at the start. */
  who: string
}

const weight = { id: bodyWeightId, name: 'Peso corporal', unit: 'kg' }

/** The functions that add each area's records to the studio, from a folder of the area's name. */
const areas = import.meta.glob<Records<unknown>>('./*/index.ts', { eager: true, import: 'default' })

/** Stores Laura Vidal's studio, first its people and then what each area adds. Returns who can sign in. */
export async function fillStudio(services: Services, paymentService: StandIn, password: string): Promise<DemoPerson[]> {
  const { db } = services
  const hashed = await hashPassword(password)

  async function account(email: string, role: Role): Promise<string> {
    const stored = await db.accounts.insert({
      email,
      emailKey: email,
      password: hashed,
      roles: [role],
      createdAt: studioStart,
      logins: [],
    })
    return stored._id
  }

  const [team, diegoId] = [newId(), newId()]
  const picture = (
    file: string,
    of: Pick<ImageMeta, 'professionalId' | 'clientId'>,
    type: ImageMeta['type'] = 'profilePhoto',
  ) =>
    storePicture(services, file, { type, team, createdAt: studioStart, ...of })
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
    ...collaborator(
      await account(trainerEmails.diego, 'collaborator'),
      team,
      await picture('diego.jpg', { professionalId: diegoId }),
    ),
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

  const studio: Studio = { ...services, laura, diego, clients, paymentService }
  for (const fill of Object.values(areas)) await fill(studio)

  return [
    { email: trainerEmails.laura, who: 'Laura Vidal, entrenadora' },
    { email: trainerEmails.diego, who: 'Diego Soler, colaborador' },
    ...demoClients.slice(0, 2).map((person) =>
      ({ email: emailOf(person), who: `${person.name} ${person.surname}, cliente` })),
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
    subscriptionData: { mode: 'hybrid', compliance: nothingMissed, lastActivity: now() },
    preferences: {
      chat: { withAll: 'yes', welcomeMsg: '¡Hola! Soy Laura. Escríbeme por aquí siempre que lo necesites.' },
      print: { workout: true, nutriPlan: true },
      notify: { calEvent: true },
    },
    bookingPreferences: { bookSince: 'week' },
    customMetrics: [{ ...restingPulse, date: daysFromNow(-300) }],
    clientTags: [...new Set(demoClients.flatMap(({ tags }) => tags))].sort(),
    exerciseTags: [...catalogueTags],
    forms: formTemplates,
    paymentsData: { products: plans, maxActiveClients: -1 },
    consents: { terms: true, updateDate: studioStart },
    createdAt: studioStart,
  }
}

function collaborator(userId: string, teamProfessional: string, profileId?: string): Omit<Professional, '_id'> {
  return {
    userId,
    personalData: {
      name: 'Diego', surname: 'Soler', email: trainerEmails.diego, phone: '600 654 321', birthdate: '1992-10-08',
      description: 'Entrenador de fuerza.', images: { profileId },
    },
    subscriptionData: {
      teamProfessional,
      mode: 'presential',
      compliance: nothingMissed,
      lastActivity: now(),
    },
    calculatedClients: {
      activeClientsPay: demoClients.filter(({ trainers }) => trainers.includes('diego')).length,
      activeClientsGuest: 0,
    },
    consents: { terms: true, updateDate: daysFromNow(-200) },
    createdAt: daysFromNow(-200),
  }
}

function client(person: DemoClient, professionalId: string, collaboratorId: string[]): Omit<Client, '_id' | 'userId'> {
  const { active } = person
  return {
    tags: person.tags,
    subscriptionData: {
      status: 'activeGuest',
      plan_name: 'Invitado',
      ...person.plan,
      professionalId,
      collaboratorId,
      compliance: { ...nothingMissed, lastCalEventCompleted: active === undefined ? undefined : daysFromNow(-active) },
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
      metrics: [weight, restingPulse],
    },
    consents: { terms: true, updateDate: daysFromNow(-100) },
    createdAt: person.plan.start_date ?? daysFromNow(-20),
  }
}
