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
import type { joined } from '@/server/agenda/bookings'
import type { ownWholeFields, SentWithVouchers, wholeClientFields } from '@/server/clients/fields'
import { query } from '@/server/platform/live/liveQuery'

/**
 * What must not compile, each beside the same that does, and last what has to. Nothing here runs: the type check fails
 * at the first of these that has changed sides.
 */

const voucher = { name: 'Bono', sessions: '10', expirationDate: '' }
const longer = { ...voucher, colour: 'red' }

export const calls = () => [
  call('addSessionVoucherToClient', 'id', voucher),
  // @ts-expect-error: the server would drop the colour in silence
  call('addSessionVoucherToClient', 'id', { ...voucher, colour: 'red' }),
  // @ts-expect-error: nor may it come with a variable
  call('addSessionVoucherToClient', 'id', longer),
  // @ts-expect-error: or with a spread
  call('addSessionVoucherToClient', 'id', { ...longer }),
]

const begin = () => ({ text: '' })
const client = Clients.get('id')

export const drafts = () => [
  useDraft('notes', begin, { what: 'estas notas', record: () => client }).send(async (_, { begun }) => begun),
  // @ts-expect-error: whoever changes a stored record says which, and hears when it is gone
  useDraft('notes', begin, { what: 'estas notas' }).send(async (_, { begun }) => begun),
]

export const rows = () => [
  Clients.find(({ personalData }) => personalData.name === 'ANA'),
  // @ts-expect-error: no list brings it, so nobody would be found
  Clients.find(({ personalData }) => personalData.gender === 'female'),
]

export const queries = () => [
  query('clients', { 'subscriptionData.archived': true }, ['personalData.name']),
  // @ts-expect-error: an unknown field of the selector
  query('clients', { 'subscriptionData.archieved': true }, ['personalData.name']),
  // @ts-expect-error: an unknown field of those that are read
  query('clients', { 'subscriptionData.archived': true }, ['personalData.nome']),
]

type Sent<Whole, Fields extends readonly string[]> = Required<Picked<Whole, Fields[number]>>
type OwnRecord = Sent<Client, typeof ownWholeFields>
type ForTrainersAlone =
  'lostPlaces' | 'privateAddonsOffered' | 'unreadPurchases' | 'updatedAt' | 'stripeCustomer' | 'stripePlan' | 'askedAt'

/** A whole record is complete: a new field is sent by `server/<area>/fields.ts`, or left out here by name. */
export const wholeRecords = {
  client: (sent: Sent<Client, typeof wholeClientFields>): Required<Omit<Client, '_id' | 'consents'>> => sent,
  ownEvolution: (sent: Required<OwnRecord['evolution']>): Required<Omit<Evolution, 'goalText'>> => sent,
  ownPersonalData: (sent: Required<OwnRecord['personalData']>): Required<ClientPersonalData> => sent,
  ownSubscription: (sent: Required<OwnRecord['subscriptionData']>):
    Required<Omit<ClientSubscription, ForTrainersAlone>> => sent,
  ownVouchers: (field: keyof SessionVoucher | keyof VoucherRedemption): SentWithVouchers => field,
  bookedSession: (field: Exclude<keyof SessionCopy, '_id' | 'owner' | 'team' | 'removed' | 'createdAt'>):
    Extract<ReturnType<typeof joined>[number], string> => field,
  ownTrainer: (sent: Sent<Professional, typeof ownTrainerFields>): Required<Omit<Professional, '_id'>> => sent,
}

/** `null` stands for what is missing. */
type Filled<Given> = Given extends object ? { [Part in keyof Given]: Filled<Exclude<Given[Part], null>> } : Given
type Twins = { [Name in MethodName]?: (context: never, ...given: Filled<Input<Name>>) => unknown }

/** What runs on the page alone takes what its method is given. What the server runs too is declared with its shapes. */
export const twins = (...areas: [typeof account, typeof clients, typeof landing, typeof planning]): Twins[] => areas
