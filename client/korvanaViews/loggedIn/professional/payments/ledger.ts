import { computed, h, type VNode } from 'vue'
import { today } from '@/client/korvanaViews/common/calendar/today'
import PersonPhoto from '@/client/korvanaViews/common/people/PersonPhoto.vue'
import { Clients } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { formatTextMonthFromTimestamp } from '@/imports/startup/client/helpers/template/date-time'
import { clientNameAndEmailByStripeCustomer } from '@/imports/startup/client/helpers/template/integrations'

export type LedgerColumn<Row> = {
  header: string
  /** Where the cell stands in the list that a phone shows: under the row's title, unless said otherwise. */
  phone?: 'title' | 'end'
  /** On a phone the text begins with the header. */
  labelled?: boolean
  /** Set flush right, so that amounts can be compared. */
  isAmount?: boolean
  /** Its words stay on one line. */
  isDate?: boolean
  /** Stands before the words at a desk. */
  picture?(row: Row): VNode
} & ({ text(row: Row): string | undefined } | { /** Markup of our own. */ badge(row: Row): string })

/** With its year, unless that is the present one: the lists go back to the first payment. */
export function dayOf(seconds: number): string {
  const day = formatTextMonthFromTimestamp(seconds)
  const year = new Date(seconds * 1000).getFullYear()
  return year === new Date(today.value).getFullYear() ? day : `${day} ${year}`
}

/** The column that names who paid. The names come by themselves: the list does not wait for them. */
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
