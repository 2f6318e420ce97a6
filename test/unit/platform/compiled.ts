import { Clients } from '@/client/platform/collections'
import { call } from '@/client/platform/connection/calls'
import { useDraft } from '@/client/platform/drafts/useDraft'
import { query } from '@/server/platform/live/liveQuery'

/**
 * What must not compile, each beside the same that does. Nothing here runs: the type check fails at the first of these
 * that has begun to compile.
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
