import { describe, expect, it } from 'vitest'
import { properName } from '@/both/people'
import { colorCompliance } from '@/imports/startup/client/helpers/template/colors'
import { selected } from '@/imports/startup/client/helpers/template/forms'
import * as payments from '@/imports/startup/client/helpers/template/integrations'
import * as logic from '@/imports/startup/client/helpers/template/logic'
import { capitalize, gap, typeString } from '@/imports/startup/client/helpers/template/strings'

it('`equals` compares loosely, `notEqual` and `selected` compare strictly', () => {
  expect([logic.equals('7', 7), logic.equals(null, undefined), logic.equals(0, undefined)]).toEqual([true, true, false])
  expect([logic.notEqual('7', 7), logic.notEqual(7, 7)]).toEqual([true, false])
  expect([selected('30', '30'), selected(30, '30')]).toEqual(['selected', ''])
})

it('`sum` adds numbers and joins texts', () => {
  expect([logic.sum(1, 2), logic.sum('1', 2)]).toEqual([3, '12'])
})

describe('The colour', () => {
  const [red, orange, green] = ['#e86666', '#f79740', '#8DD99B']

  it.each([
    [-1, red], [4, red], [5, orange], [6, orange], [7, green], [8, green], ['8', green], [9, orange], [10, red],
    [11, undefined], [6.5, undefined], [undefined, undefined], [null, undefined], ['', red], ['-', undefined],
  ])('of effort %j is %s', (effort, color) => expect(colorCompliance(effort, 'rpe')).toBe(color))

  it.each([
    [0, red], [49.9, red], [50, orange], [74.99, orange], [75, green], [100, green], [null, undefined],
  ])('of compliance %j is %s', (percent, color) => expect(colorCompliance(percent, 'compliance')).toBe(color))
})

it.each([
  [70, 75, '+5'], [80, 75, -5], ['75', '75', '+0'], ['70.123', 75, '+4.88'], [75.001, 75, '+0'],
  ['', 75, undefined], [70, undefined, undefined],
])('The gap from %j to the goal %j is %j', (current, goal, missing) => expect(gap(current, goal)).toBe(missing))

it('Codes of food types get a label, and texts a capital letter', () => {
  expect(['supplement', 'constructor', undefined].map(typeString)).toEqual(['Suplemento', undefined, undefined])
  expect(['sí, a veces', '', undefined].map(capitalize)).toEqual(['Sí, a veces', undefined, undefined])
})

it('Statuses of the payment service are shown as badges, and unknown ones without their markup', () => {
  expect(payments.stripePayoutStatus('in_transit'))
    .toBe('<span class="badge badge-primary" title="in_transit">En camino</span>')
  expect(payments.stripeInvoiceStatus('<img src=x onerror="alert(1)">'))
    .toBe('<span class="badge badge-warning">&#60;img src=x onerror=&#34;alert(1)&#34;&#62;</span>')
})

it.each([
  ['MARÍA DE LA O NÚÑEZ', 'María de la O Núñez'], ['DE LA CRUZ', 'De la Cruz'], ['EVA McGregor', 'Eva McGregor'],
  ['İREM DENİZ', 'İrem Deniz'],
  ['ana de la fuente', 'Ana de la Fuente'], ['Ludwig van Beethoven', 'Ludwig van Beethoven'],
  ['JUAN Y. GIL II', 'Juan Y. Gil II'], ['MARCEL·LÍ PUIG I FONT', 'Marcel·lí Puig i Font'],
  ['გიორგი'.toUpperCase(), 'გიორგი'],
])('The stored name %s is written as %s', (stored, written) => expect(properName(stored)).toBe(written))

it('A payment shows the name of its client, and nobody if it has no customer', () => {
  const ana = { name: 'Ana', surname: 'Gil', email: 'ana@example.com' }
  const clients = [{ subscriptionData: {} }, { subscriptionData: { stripeCustomer: 'cus_1' }, personalData: ana }]
  expect(['cus_1', 'cus_2', null].map((id) => payments.clientNameAndEmailByStripeCustomer(id, clients)))
    .toEqual(['Ana Gil (ana@example.com)', undefined, undefined])
})
