import type { mutations as account } from '@/both/account/mutations'
import type { mutations as clients } from '@/both/clients/mutations'
import type { mutations as landing } from '@/both/landing/mutations'
import type { mutations as planning } from '@/both/planning/mutations'
import type { Picked } from '@/both/platform/selector'
import { Clients } from '@/client/platform/collections'
import { call, type Input, type MethodName } from '@/client/platform/connection/calls'
import { useDraft } from '@/client/platform/drafts/useDraft'
import type {
  Client, ClientPersonalData, ClientSubscription, SessionVoucher, VoucherRedemption,
} from '@/collections/clients'
import type { Evolution } from '@/collections/evolution'
import type { Professional } from '@/collections/professionals'
import type { SessionCopy } from '@/collections/sessions'
import type { ownTrainerFields } from '@/server/account/fields'
import type { fieldsOnceBooked } from '@/server/agenda/bookings'
import type { ownWholeFields, SentWithVouchers, wholeClientFields } from '@/server/clients/fields'
import { count, shapeOf, text } from '@/server/platform/arguments'
import { query } from '@/server/platform/live/liveQuery'

/**
 * Code that must not compile, each example beside one that does, and at the end code that has to. Nothing here runs:
 * the type check fails if one of them changes sides.
 */

const voucher = { name: 'Bono', sessions: '10', expirationDate: '' }
const longer = { ...voucher, colour: 'red' }

export const calls = () => [
  call('addSessionVoucherToClient', 'id', voucher),
  // @ts-expect-error: the server would silently drop the colour
  call('addSessionVoucherToClient', 'id', { ...voucher, colour: 'red' }),
  // @ts-expect-error: nor may an unknown field come with a variable
  call('addSessionVoucherToClient', 'id', longer),
  // @ts-expect-error: or with a spread
  call('addSessionVoucherToClient', 'id', { ...longer }),
]

const begin = () => ({ text: '' })
const client = Clients.get('id')

export const drafts = () => [
  useDraft('notes', begin, { what: 'estas notas', record: () => client }).send(async (_, { begun }) => begun),
  // @ts-expect-error: a draft that changes a stored record has to name it, so that its deletion is noticed
  useDraft('notes', begin, { what: 'estas notas' }).send(async (_, { begun }) => begun),
]

export const rows = () => [
  Clients.find(({ personalData }) => personalData.name === 'ANA'),
  // @ts-expect-error: no list contains this field, so nobody would be found
  Clients.find(({ personalData }) => personalData.gender === 'female'),
]

export const queries = () => [
  query('clients', { 'subscriptionData.archived': true }, ['personalData.name']),
  // @ts-expect-error: an unknown field of the selector
  query('clients', { 'subscriptionData.archieved': true }, ['personalData.name']),
  // @ts-expect-error: an unknown field to read
  query('clients', { 'subscriptionData.archived': true }, ['personalData.nome']),
]

interface Note { title: string; text?: string }

export const shapes = () => [
  shapeOf<Note>()({ title: text(), text: text().optional() }),
  // @ts-expect-error: a field without a schema would be dropped silently, even an optional one
  shapeOf<Note>()({ title: text() }),
  // @ts-expect-error: a schema for another type
  shapeOf<Note>()({ title: count, text: text().optional() }),
]

type Sent<Whole, Fields extends readonly string[]> = Required<Picked<Whole, Fields[number]>>
type OwnRecord = Sent<Client, typeof ownWholeFields>
type ForTrainersAlone =
  'lostPlaces' | 'privateAddonsOffered' | 'unreadPurchases' | 'updatedAt' | 'stripeCustomer' | 'stripePlan' | 'askedAt'

/** Fails for a new field of a record until it is sent by `server/<area>/fields.ts`, or named here as left out. */
export const wholeRecords = {
  client: (sent: Sent<Client, typeof wholeClientFields>): Required<Omit<Client, '_id' | 'consents'>> => sent,
  ownEvolution: (sent: Required<OwnRecord['evolution']>): Required<Omit<Evolution, 'goalText'>> => sent,
  ownPersonalData: (sent: Required<OwnRecord['personalData']>): Required<ClientPersonalData> => sent,
  ownSubscription: (sent: Required<OwnRecord['subscriptionData']>):
    Required<Omit<ClientSubscription, ForTrainersAlone>> => sent,
  ownVouchers: (field: keyof SessionVoucher | keyof VoucherRedemption): SentWithVouchers => field,
  bookedSession: (field: Exclude<keyof SessionCopy, '_id' | 'owner' | 'team' | 'removed' | 'createdAt'>):
    Extract<ReturnType<typeof fieldsOnceBooked>[number], string> => field,
  ownTrainer: (sent: Sent<Professional, typeof ownTrainerFields>): Required<Omit<Professional, '_id'>> => sent,
}

/** The type without `null`, which stands for a missing value. */
type Filled<Given> = Given extends object ? { [Part in keyof Given]: Filled<Exclude<Given[Part], null>> } : Given
type Twins = { [Name in MethodName]?: (context: never, ...given: Filled<Input<Name>>) => unknown }

/**
 * Checks that mutations which only run on the page take the arguments of their method. For those that the server runs
 * too, their declaration checks this.
 */
export const twins = (...areas: [typeof account, typeof clients, typeof landing, typeof planning]): Twins[] => areas
