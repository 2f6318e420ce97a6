import { canBeTold, readableText } from '@/both/readable'

export interface ChartColours {
  line: string
  /** Of the area under the line. */
  fill: string
}

const paper = '#ffffff'
const korvanaGreen = '#0b5c46'

/**
 * A brand that has no colour yet, or one that is none, is drawn in Korvana's own. The line of a pale one is darkened
 * until it can be seen.
 */
export function brandColours(brand = ''): ChartColours {
  const colour = /^#([\da-f]{3}){1,2}$/i.test(brand) ? brand : korvanaGreen
  const line = canBeTold(paper, colour) ? colour : readableText(paper, colour)
  const digits = colour.length === 4 ? colour.replace(/\w/g, '$&$&') : colour
  const components = [1, 3, 5].map((at) => parseInt(digits.slice(at, at + 2), 16))
  return { line, fill: `rgba(${components.join(',')},0.3)` }
}

export const clientColours: ChartColours = { line: 'rgba(35,183,229,1)', fill: 'rgba(35,183,229,0.2)' }
