/** Numbers are stored with a decimal point. People type a comma or a point, and read a comma in a sentence. */

export const withPoint = (typed: string): string => typed.trim().replace(',', '.')

export const withComma = (figure: number | string = ''): string => String(figure).replace('.', ',')

/** "50 €", "49,90 €" */
export const inEuros = (euros: number): string => `${withComma(euros.toFixed(2)).replace(/,00$/, '')}\u00A0€`
