import { expect, it } from 'vitest'
import { holdsEmail, isBusinessName, isEmail, isPassword, subdomainOf } from '@/both/rules'

it.each([
  {
    rule: isEmail,
    right: ['a@b.es', 'ana.ruiz+1@sub.example-mail.com', '"ana ruiz"@example.com', 'ana@[127.0.0.1]'],
    wrong: [
      '', 'ana', 'ana@example', 'ana@example.c', 'ana.@example.com', 'a b@example.com', 'ana@example.com ',
      'a<ana@example.com>', '"a<ana@example.com>"@example.org', '"ana@example.com,"@example.org',
    ],
  },
  {
    rule: holdsEmail,
    right: ['a@bc.es', 'escribe a ana@example.com por favor'],
    wrong: ['a@b.es', '@example.com', 'ana@example.c'],
  },
  { rule: isPassword, right: ['123456', 'ñandú y é', '💪💪💪💪💪💪'], wrong: ['', '12345', 'doce_letras_', '💪💪💪💪💪'] },
  { rule: isBusinessName, right: ['Gym', 'Mi Gym 24', 'Gimnasio Peña'], wrong: ['', 'Gym-Pro', 'Gym_1'] },
])('$rule.name accepts valid texts and refuses others', ({ rule, right, wrong }) => {
  expect(right.filter(rule)).toEqual(right)
  expect(wrong.filter(rule)).toEqual([])
})

it('The address of a business is its name without spaces and accents', () => {
  expect(subdomainOf('Tomás Peña PT')).toBe('tomaspenapt')
})
