import { expect, it, onTestFinished } from 'vitest'
import { jobs } from '@/server/declarations'
import { fillStudio } from '@/server/demo/studio'
import { testStripe } from '../payments/stripe'
import { testServer } from '../support'

const stripe = await testStripe('calm')

it('The compliance in the demo matches its calendars, so that no figure jumps at the next task', async () => {
  const { services, close } = await testServer(stripe.environment)
  onTestFinished(close)
  await fillStudio(services, stripe, 'entrenar')
  const figures = async () => (await services.db.clients.find({}))
    .map(({ personalData: { name }, subscriptionData: { compliance } }) => [name, compliance])

  const shown = await figures()
  await jobs.recountCompliance.run(services, new Date())
  expect(await figures()).toEqual(shown)
})
