/** The service's own test cards, by what they do. All other numbers are invalid. */
export const testCards = {
  pays: '4242424242424242',
  refusedAtOnce: '4000000000000002',
  refusedAtCharge: '4000000000000341',
  asksOnce: '4000002500003155',
  asksTheBank: '4000002760003184',
} as const

type CardKind = keyof typeof testCards

export const kindOf = ({ card }: { card: { last4: string } }) =>
  (Object.keys(testCards) as CardKind[]).find((kind) => testCards[kind].endsWith(card.last4))

export const cardNotes: Record<CardKind, string> = {
  pays: 'paga',
  refusedAtOnce: 'se rechaza al introducirla',
  refusedAtCharge: 'se rechaza al cobrar',
  asksOnce: 'el banco pide confirmar la tarjeta',
  asksTheBank: 'el banco pide confirmar la tarjeta, y cada pago',
}
