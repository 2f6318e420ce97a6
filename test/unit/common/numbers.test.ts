import { expect, test } from 'vitest'
import { inEuros } from '@/both/numbers'

test.each([[100, '100'], [49.9, '49,90'], [0.05, '0,05'], [19.999, '20']])(
  '%d euros read %s €', (euros, text) => expect(inEuros(euros)).toBe(`${text}\u00A0€`),
)
