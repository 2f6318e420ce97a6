import dayjs from 'dayjs'
import { expect, it, vi } from 'vitest'
import { birthdateRules, type Constraints, mistakeOf } from '@/client/korvanaViews/common/fields/rules'

// Late in the evening, when it is already tomorrow in half of the world.
vi.useFakeTimers({ now: new Date(2027, 1, 28, 23, 30) })
const day = (ahead: number) => dayjs().add(ahead, 'day').format('YYYY-MM-DD')

it.each<[string, Constraints<string>, string | undefined]>([
  ['  ', { required: 'Falta' }, 'Falta'],
  ['      ', { type: 'password', required: true }, undefined],
  ['', { type: 'email', rules: [[() => false, 'Nunca']] }, undefined],
  ['ana@casa', { type: 'email', rules: [[() => false, 'La propia']] }, 'La propia'],
  ['9', { type: 'number', min: 2, max: 10 }, undefined],
  ['0.4', { type: 'number', min: 0.5 }, 'El mínimo es 0,5'],
  ['2.5', { type: 'number', integer: true }, 'Escribe un número sin decimales'],
  ['0026-03-01', { type: 'date' }, 'Escribe el año completo, con sus cuatro cifras'],
  ['2026-03-01', { type: 'date', min: '2026-03-02' }, 'No puede ser anterior al 02/03/2026'],
  ['10:30', { type: 'time', max: '10:00' }, 'No puede ser después de las 10:00'],
  [day(0), { rules: birthdateRules }, undefined],
  [day(1), { rules: birthdateRules }, 'Esta fecha aún no ha llegado'],
])('The answer "%s" to a field with %o has the mistake: %s', (answer, constraints, mistake) => {
  expect(mistakeOf(answer, constraints)).toBe(mistake)
})

it('The longest length applies to each tag, not to all tags together', () => {
  const told = [200, 201].map((length) => mistakeOf(['Tarde', 'x'.repeat(length)], { type: 'tags' }))
  expect(told).toEqual([undefined, 'Una etiqueta no puede tener más de 200 caracteres'])
})

it('A required field accepts 0 as an answer, but not an unticked box', () => {
  expect([0, false].map((answer) => mistakeOf(answer, { required: 'Falta' }))).toEqual([undefined, 'Falta'])
})
