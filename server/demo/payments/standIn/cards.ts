/** The service's own test cards, and what each does. Any other number is no card. */
export const testCards = {
  pays: '4242424242424242',
  refusedAtOnce: '4000000000000002',
  refusedAtCharge: '4000000000000341',
  asksTheBank: '4000002760003184',
} as const

export const cardNotes: Record<keyof typeof testCards, string> = {
  pays: 'paga',
  refusedAtOnce: 'se rechaza al introducirla',
  refusedAtCharge: 'se rechaza al cobrar',
  asksTheBank: 'el banco pide confirmar el pago',
}
