/** Numbers are stored with a decimal point. People type a comma or a point, and read a comma in a sentence. */

/** "10.000" steps or "1.200,50" €: nobody who writes three digits behind a point means a fraction. */
const inThousands = /^-?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/

/** What was typed, as it is stored. */
export const withPoint = (typed: string): string => {
  const figure = typed.trim()
  return (inThousands.test(figure) ? figure.replaceAll('.', '') : figure).replace(',', '.')
}

export function numberIn(typed: string): number | undefined {
  const plain = withPoint(typed)
  return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : undefined
}

export const withComma = (figure: number | string = ''): string => String(figure).replace('.', ',')

/** "50 €", "49,90 €" */
export const inEuros = (euros: number): string => `${withComma(euros.toFixed(2)).replace(/,00$/, '')}\u00A0€`
