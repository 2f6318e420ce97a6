/** Numbers are stored with a decimal point. People type a comma or a point, and read a comma in a sentence. */

/** "1.200,50" or "1.234.567" */
const inThousands = /^-?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/
/** "62.500" kg on a bar are 62.5, and "10.000" steps ten thousand: what the number stands for has to tell. */
const isEither = /^-?\d+\.\d+$/

/** What was typed, as it is stored. `thousands`: it is money, calories, steps or something else that is counted. */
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

/** "50 €", "49,90 €" */
export const inEuros = (euros: number): string => `${withComma(euros.toFixed(2)).replace(/,00$/, '')}\u00A0€`
