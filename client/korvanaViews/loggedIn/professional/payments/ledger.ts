import { computed, h, type VNode } from 'vue'
import { today } from '@/client/korvanaViews/common/calendar/today'
import PersonPhoto from '@/client/korvanaViews/common/people/PersonPhoto.vue'
import { Clients } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { formatTextMonthFromTimestamp } from '@/imports/startup/client/helpers/template/date-time'
import { clientNameAndEmailByStripeCustomer } from '@/imports/startup/client/helpers/template/integrations'

export type LedgerColumn<Row> = {
  header: string
  /** The place of the cell in a phone's list. By default, it is below the row's title. */
  phone?: 'title' | 'end'
  /** True to put the header before the text on a phone. */
  labelled?: boolean
  /** True for amounts, which are aligned right so that they can be compared. */
  isAmount?: boolean
  /** True for dates, which stay on one line. */
  isDate?: boolean
  /** Returns a picture, shown before the text except on a phone. */
  picture?(row: Row): VNode
} & ({ text(row: Row): string | undefined } | { /** Returns trusted HTML. */ badge(row: Row): string })

/** Returns the date, with its year unless it is the current one: the lists go back to the first payment. */
export function dayWithYear(seconds: number): string {
  const day = formatTextMonthFromTimestamp(seconds)
  const year = new Date(seconds * 1000).getFullYear()
  return year === new Date(today.value).getFullYear() ? day : `${day} ${year}`
}

/** Returns the column with the client who paid. The names are loaded separately, so that the list does not wait. */
export function useBuyerColumn(): LedgerColumn<{ customer?: string }> {
  subscribe('allClients')
  const clients = computed(() => Clients.find())
  const faceOf = (customer?: string) =>
    clients.value.find(({ subscriptionData }) => subscriptionData.stripeCustomer === customer)?.imgId
  return {
    header: 'Cliente',
    text: ({ customer }) => clientNameAndEmailByStripeCustomer(customer, clients.value),
    picture: ({ customer }) => h(PersonPhoto, { image: faceOf(customer), size: 'sm' }),
  }
}
