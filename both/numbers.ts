/** Numbers are stored with a decimal point. People type a comma or a point, and read a comma in a sentence. */

/** Matches "1.200,50" and "1.234.567". */
const inThousands = /^-?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/
/** Matches a number with an ambiguous point: "62.500" kg on a bar are 62.5, but "10.000" steps are ten thousand. */
const isEither = /^-?\d+\.\d+$/

/** Returns a typed number as it is stored. `thousands` is true for money, calories, steps and all that is counted. */
export function withPoint(typed: string, thousands = false): string {
  const figure = typed.trim()
  const isGrouped = inThousands.test(figure) && (thousands || !isEither.test(figure))
  return (isGrouped ? figure.replaceAll('.', '') : figure).replace(',', '.')
}

export function numberIn(typed: string, thousands = false): number | undefined {
  const plain = withPoint(typed, thousands)
  return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : undefined
}

export const withComma = (figure: number | string = ''): string => String(figure).replace('.', ',')

/** Returns a price as text, such as "50 €" or "49,90 €". */
export const inEuros = (euros: number): string => `${withComma(euros.toFixed(2)).replace(/,00$/, '')}\u00A0€`
