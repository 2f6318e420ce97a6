import { computed } from 'vue'
import { Clients } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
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
} & ({ text(row: Row): string | undefined } | { /** Markup of our own. */ badge(row: Row): string })

/** The column that names who paid. The names come by themselves: the list does not wait for them. */
export function useBuyerColumn(): LedgerColumn<{ customer?: string }> {
  subscribe('allClients')
  const clients = computed(() => Clients.find())
  return { header: 'Cliente', text: ({ customer }) => clientNameAndEmailByStripeCustomer(customer, clients.value) }
}
