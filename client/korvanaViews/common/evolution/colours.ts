import { canBeToldApart, readableText } from '@/both/readable'

export interface ChartColours {
  line: string
  /** The colour of the area under the line. */
  fill: string
}

const paper = '#ffffff'
const korvanaGreen = '#0b5c46'

/**
 * Returns the colours of a brand's charts, or Korvana's own if the brand's colour is missing or invalid. A pale line is
 * darkened until it can be seen.
 */
export function brandColours(brand = ''): ChartColours {
  const colour = /^#([\da-f]{3}){1,2}$/i.test(brand) ? brand : korvanaGreen
  const line = canBeToldApart(paper, colour) ? colour : readableText(paper, colour)
  const digits = colour.length === 4 ? colour.replace(/\w/g, '$&$&') : colour
  const components = [1, 3, 5].map((at) => parseInt(digits.slice(at, at + 2), 16))
  return { line, fill: `rgba(${components.join(',')},0.3)` }
}

export const clientColours: ChartColours = { line: 'rgba(35,183,229,1)', fill: 'rgba(35,183,229,0.2)' }
