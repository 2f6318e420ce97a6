import { call } from '@/client/platform/connection/calls'
import type { SessionVoucher } from '@/collections/clients'

/** Takes back the last redeemed session of a client's voucher. */
export const takeBackSession = (clientId: string, { id, consumedSessions, redeemDates }: SessionVoucher) =>
  call('redeemSessionVoucherToClient', clientId, id, consumedSessions, false, redeemDates?.at(-1)?.id)
