import { storedName } from '@/both/people'
import type { ClientSubscription, PurchasedAddon, SessionVoucher } from '@/collections/clients'
import type { Addon, SubscriptionPlan } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'
import { dayFromToday, daysFromNow } from '../days'

/** The plans and products that the studio sells, and their buyers. */

type Priced<Price> = [name: string, description: string, price: Price]

const planTable: [...Priced<number>, months: string][] = [
  ['Online', 'Plan a medida y chat', 59, '1'],
  ['Online trimestral', 'Plan a medida y chat, con una revisión por videollamada al mes', 159, '3'],
  ['Personal', 'Dos sesiones por semana', 180, '1'],
  ['Reto de verano', 'Ocho semanas en grupo', 45, '2'],
]

export const plans: SubscriptionPlan[] = planTable.map(([name, description, price, frecuency], index) => ({
  id: `plan${index + 1}`, name, description, price, frecuency, stripePlan: '', stripeProduct: '', removed: false,
  ...(name === 'Reto de verano' && { removed: true, updateAt: daysFromNow(-90) }),
}))

/** Returns the fields of a plan in a client's record, where the plan stays as it was when the client chose it. */
export function chosenPlan(wanted: string): Partial<ClientSubscription> {
  const plan = plans.find(({ name }) => name === wanted)
  if (!plan) throw new Error(`The studio has no plan ${wanted}`)
  const { name, description, price, frecuency } = plan
  return { plan_name: name, plan_description: description, plan_price: price, plan_frecuency: frecuency }
}

const productTable: [...Priced<string>, visibleAllClients: boolean][] = [
  ['Consulta de nutrición', 'Una hora por videollamada y un menú para dos semanas', '45', true],
  ['Valoración inicial', 'Postura, movilidad y fuerza, con informe', '60', true],
  ['Análisis de carrera', 'Grabación en cinta y plan para mejorar la pisada', '69.90', false],
  ['Masaje deportivo', 'Cincuenta minutos en el estudio', '50', false],
]

export const products = productTable.map(([name, description, price, visibleAllClients]) =>
  ({ name, description, price, visibleAllClients, removed: false, createdAt: daysFromNow(-250) }))

const welcome = { id: 'BIENVENIDA', percent_off: 20, duration: 'once' } as const

type Purchase = [product: string, daysAgo: number, discounted?: Pick<PurchasedAddon, 'newPrice' | 'coupon'>]

const bought: Record<string, Purchase[]> = {
  Marta: [['Consulta de nutrición', 20, { newPrice: '36', coupon: welcome }]],
  Javier: [['Valoración inicial', 94]],
  Elena: [['Valoración inicial', 79], ['Consulta de nutrición', 1]],
}

/** Products that are offered to a single client, by the client's name. */
const offered: Record<string, string> = {
  Marta: 'Análisis de carrera',
  Javier: 'Masaje deportivo',
  Raúl: 'Análisis de carrera',
}

interface DemoVoucher {
  name: string
  sessions: number
  used: number
  /** Days since the purchase. */
  bought: number
  /** Days until the voucher expires. Missing if it never does. */
  expires?: number
}

/** Vouchers by client, the newest first: fresh, half used, used up and expired ones. */
const vouchers: Record<string, DemoVoucher[]> = {
  Marta: [{ name: 'Técnica de carrera', sessions: 5, used: 3, bought: 30 }],
  Javier: [
    { name: 'Bono de 10 sesiones', sessions: 10, used: 5, bought: 24, expires: 66 },
    { name: 'Bono de bienvenida', sessions: 5, used: 5, bought: 90, expires: -30 },
  ],
  Carmen: [
    { name: 'Bono de 10 sesiones', sessions: 10, used: 0, bought: 1, expires: 89 },
    { name: 'Bono de 10 sesiones', sessions: 10, used: 10, bought: 48, expires: 42 },
  ],
  Andrés: [{ name: 'Sesiones de prueba', sessions: 3, used: 1, bought: 42, expires: -12 }],
}

const comments = [
  'Técnica de sentadilla',
  '',
  'Sube 2,5 kg en press',
  'Poca energía: sesión suave',
  '',
  'Movilidad de cadera y core',
]

function voucher(
  { name, sessions, used, bought: days, expires }: DemoVoucher,
  index: number,
  trainer: Professional,
): SessionVoucher {
  // Spreads the sessions evenly between the purchase and now.
  const dayOf = (session: number) => `${dayFromToday(-days + Math.floor((session * days) / (used + 1)))}T00:00:00.000Z`
  const redeemDates = Array.from({ length: used }, (_, session) => ({
    sessionNumber: session + 1, sessionDate: dayOf(session + 1), comment: comments[session % comments.length]!,
    professionalId: trainer._id, profName: storedName(trainer),
  }))
  return {
    id: `bono${index + 1}`, name, sessions: String(sessions), consumedSessions: used, visibleToClients: true,
    expirationDate: expires === undefined ? '' : dayFromToday(expires), ...(used && { redeemDates }),
    createdAt: daysFromNow(-days), updatedAt: daysFromNow(-days),
  }
}

/** Returns what a client has bought beside the plan. `trainer` gives the sessions. */
export function purchasesOf(client: string, trainer: Professional, onSale: Addon[]): Partial<ClientSubscription> {
  const product = (wanted: string) => onSale.find(({ name }) => name === wanted)!
  const purchasedAddons = bought[client]?.map(([wanted, daysAgo, discounted]): PurchasedAddon => {
    const { name, description, price } = product(wanted)
    return { name, description, price, ...discounted, date: daysFromNow(-daysAgo) }
  })
  return {
    purchasedAddons,
    ...(bought[client]?.some(([, daysAgo]) => daysAgo < 2) && { unreadPurchases: true }),
    ...(offered[client] && {
      privateAddonsOffered: [{ addon: product(offered[client])._id, offerDate: daysFromNow(-6) }],
    }),
    sessionVouchers: vouchers[client]?.map((each, index) => voucher(each, index, trainer)),
  }
}
