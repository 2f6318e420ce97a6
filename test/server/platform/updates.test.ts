import { expect, it, vi } from 'vitest'
import { pairOf } from '@/both/chat/records'
import { type Update, update } from '@/server/platform/updates'
import { updates } from '@/server/updates'
import { longAgo, testTeam } from '../team'

const { server: { services }, db, collaborator, client, insert } = await testTeam()
vi.spyOn(console, 'log').mockImplementation(() => {})

it('Updates are atomic, run in their order, and run again while an older version may still be writing', async () => {
  let done: string[] = []
  const step = (name: string, fail = () => {}): Update => ({
    name,
    async run({ db: { leads } }) {
      done.push(name)
      if (await leads.get(name)) return
      await leads.insert({ _id: name, email: '', name, surname: '', professionalId: '', createdAt: '' })
      fail()
    },
  })
  async function start(...steps: Update[]): Promise<string[]> {
    done = []
    await update(services, steps)
    return done
  }
  const cut = () => { throw new Error('Killed') }
  const [first, second, third] = [step('first'), step('second'), step('third')]
  await expect(start(first, step('second', cut), third)).rejects.toThrow('Killed')
  expect(await db.leads.count({})).toBe(1)
  await services.database.query("UPDATE updates SET at = now() - interval '2 hours'")
  expect(await start(first, second, third)).toEqual(['second', 'third'])

  // With several processes, this may be the next one of a rolling restart, and the older version may still be writing.
  expect(await start(first, second, third)).toEqual(services.database.shared ? ['second', 'third'] : [])

  await services.database.query("UPDATE updates SET at = now() - interval '2 hours'")
  expect(await start(first, second)).toEqual([])
  expect(await start(first, second, third)).toEqual(['third'])
})

it('An update can change more documents than a single transaction may write', async () => {
  const meals = [{ mealName: 'x'.repeat(1_900_000), foodInTheMeal: [] }]
  const plans: string[] = []
  for (let count = 0; count < 18; count++) plans.push(await insert('nutritionPlans', { meals }))
  await update(services, updates.filter(({ name }) => name.endsWith('outline')))
  for (const id of [plans[0]!, plans.at(-1)!]) {
    expect(await db.nutritionPlans.get(id, ['outline'])).toMatchObject({ outline: { drawsOnCatalogue: false } })
  }
  await db.nutritionPlans.removeAll({})
})

it('An update removes the participants from sessions in calendars, and keeps the rest', async () => {
  const event = (payload: object) => insert('calEvents', { clientId: client.id, payload })
  const session = await event({ _id: 's', title: 'Yoga', participants: [client.id] })
  const activity = await event({ details: '' })
  await update(services, updates.filter(({ name }) => name.startsWith('sessions')))
  expect(await db.calEvents.get(session)).toMatchObject({ payload: { _id: 's', title: 'Yoga' } })
  expect(await db.calEvents.get(session)).not.toHaveProperty('payload.participants')
  expect(await db.calEvents.get(activity)).toHaveProperty('payload.details')
})

it('An update gives older workouts, programs and plans the summary that lists show', async () => {
  const exercises = ['korvana-plancha', 'korvana-plancha', 'gone'].map((exerciseId) =>
    ({ type: 'simple', exerciseId, name_provisional: '', url_provisional: false, images_provisional: false }))
  const workout = await insert('workouts', { exercises })
  const dayTasks = [{ type: 'workout', workout: { exercises } }, { type: 'bodyPhoto' }]
  const program = await insert('programs', { program: { weeks: [{ weekDays: [{ dayTasks }] }] } })
  const plan = await insert('nutritionPlans', { meals: [{ mealName: 'Cena', foodInTheMeal: [{ _id: 'korvana-1' }] }] })
  await update(services, updates.filter(({ name }) => /(cover|outline)$/.test(name)))
  const images = ['korvana-plancha-start', 'korvana-plancha-end']
  const cover = [{ url: false, images }]
  expect(await db.workouts.get(workout)).toMatchObject({ cover })
  expect(await db.programs.get(program)).toMatchObject({ cover })
  expect(await db.nutritionPlans.get(plan)).toMatchObject({
    outline: { meals: [{ mealName: 'Cena' }], drawsOnCatalogue: true },
  })
})

it('An update gives older landing pages the current prices of products', async () => {
  const id = await insert('addons', { professionalId: collaborator.id, price: '60' })
  const sold = [{ id, price: '50', frecuency: '-1' }, { id: 'plan', price: 50, frecuency: '1' }]
  await db.professionals.update(collaborator.id, (trainer) =>
    void Object.assign(trainer, { landingInfo: { pricing: sold.map((plan) => ({ plan })) } }))
  await update(services, updates.filter(({ name }) => name.startsWith('public pages')))
  expect(await db.professionals.get(collaborator.id))
    .toMatchObject({ landingInfo: { pricing: [{ plan: { id, price: '60' } }, { plan: { price: 50 } }] } })
})

it('An update lets chats open completely, even if their older messages have no `pair`', async () => {
  const said = { from: { _id: collaborator.id }, to: { _id: client.id }, seen: true, createdAt: longAgo }
  const older = await insert('messages', { ...said, content: '¡Hola!' })
  const newer = await insert('messages', { ...said, content: '¿Qué tal?', pair: pairOf(collaborator.id, client.id) })

  await update(services, updates)
  await client.subscribe('allMessagesOfId', collaborator.id, 10)
  const shown = client.cache.collection('messages').find().map(({ _id }) => _id)
  expect(shown.toSorted()).toEqual([older, newer].toSorted())
})
