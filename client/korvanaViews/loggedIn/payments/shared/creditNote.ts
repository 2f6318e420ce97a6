import { creditText } from '@/both/payments/texts'
import { isTrainer } from '@/client/platform/accounts/accounts'
import type { ClientSubscription } from '@/collections/clients'

/** Returns a paragraph about a client's credit. It begins with an empty line, which questions need above it. */
export function creditNote({ credit }: Pick<ClientSubscription, 'credit'>): string {
  if (!credit) return ''
  const sum = `${credit / 100}\u00A0€`
  const text = isTrainer()
    ? `Tu cliente tiene ${sum} a su favor por un cambio de plan. Se descuentan de sus próximos pagos: si no va a haber `
    + 'más, devuélveselos tú.'
    : creditText(sum)
  return `\n\n${text}`
}
