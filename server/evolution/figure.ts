import { isFigure } from '@/both/evolution/metrics'
import { text } from '@/server/platform/arguments'

export const figure = text(50).refine(isFigure)
