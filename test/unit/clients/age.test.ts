import { expect, it } from 'vitest'
import { calculateAge } from '@/client/korvanaViews/loggedIn/professional/clients/partials/age'

it.each([
  ['the day before the birthday', '1991-06-15', '2021-06-14', 29],
  ['on the birthday', '1991-06-15', '2021-06-15', 30],
  ['born on a leap day, in a year without one', '2000-02-29', '2021-02-28', 20],
  ['not born yet', '2021-06-16', '2021-06-15', undefined],
])('A client\'s age is right: %s', (_, birth, today, age) => {
  expect(calculateAge(`${birth}T00:00:00.000Z`, `${today}T23:59:00.000Z`)).toBe(age)
})
