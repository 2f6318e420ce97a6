import { readdirSync } from 'node:fs'
import { expect, it, onTestFinished } from 'vitest'
import { deletionOf } from '@/server/deletion'
import { trainerEmails } from '@/server/demo/people'
import { fillStudio } from '@/server/demo/studio'
import { mailsTo } from '../mails'
import { testStripe } from './payments/stripe'
import { testPage, testServer } from './support'

const stripe = await testStripe('calm')

it('The operator can delete all data of a client, a collaborator, and an owner with the whole studio', async () => {
  const server = await testServer({ ...stripe.environment, MAIL_URL: '' })
  onTestFinished(server.close)
  const { services, services: { db, database }, folder } = server
  await fillStudio(services, stripe, 'entrenar')
  const tables = await database.query<{ name: string }>(
    `SELECT relname AS name FROM pg_class WHERE relkind = 'r' AND relnamespace = 'public'::regnamespace`)

  /** Returns the tables that contain any of these words. */
  async function naming(...words: string[]): Promise<string[]> {
    const found: string[] = []
    for (const { name } of tables) {
      const rows = await database.query(
        `SELECT 1 FROM "${name}" AS entry WHERE to_jsonb(entry)::text ~* $1 LIMIT 1`, [words.join('|')])
      if (rows.length) found.push(name)
    }
    return found.sort()
  }
  async function remove(email: string): Promise<string[]> {
    const { about, run } = (await deletionOf(services, email))!
    await run()
    await services.background.finish()
    return about
  }
  async function enter(email: string) {
    const page = testPage(server)
    onTestFinished(page.close)
    await page.signIn(email, 'entrenar')
    return page
  }

  const [client, member, owner] = ['marta@cliente.example', trainerEmails.diego, trainerEmails.laura]
  const marta = (await db.clients.findOne({ 'personalData.email': client }))!
  const laura = (await db.professionals.findOne({ 'personalData.email': owner }))!
  const [hers, lauras] = [await enter(client), await enter(owner)]
  await hers.call('addMessage', 'Me duele la xiringa', laura._id)
  await lauras.call('addMessage', '¿La xiringa?', marta._id, 'clients')
  await lauras.call('addGuest', { email: 'Xiringa@example.com', name: 'Marta', surname: 'Ruiz', type: 'client' })
  await hers.call('addEmailClient', 'xiringa@example.com', 'entrenar')
  await db.accounts.update(marta.userId, (account) => void delete account.isUnconfirmed)
  const subscription = marta.subscriptionData.stripeSubscription!
  expect((await naming('xiringa', marta._id)).length).toBeGreaterThan(10)

  // Without the settings for payments, the operator is told so before anything is changed.
  const unset = { ...services, settings: { ...services.settings, STRIPE_SECRET_KEY: '' } }
  for (const email of ['xiringa@example.com', owner]) await expect(deletionOf(unset, email)).rejects.toThrow('STRIPE_')

  expect(await remove(' XIRINGA@example.com')).toEqual([
    'Marta Ruiz, cliente de Laura Vidal, con todo lo suyo', 'Suscripciones que se cancelan ahora: 1',
  ])
  // Only the stored answers of calls still contain them. They are kept for a month, for the caller who repeats a call.
  expect(await naming('xiringa', 'marta', marta._id, marta.userId, subscription)).toEqual(['calls'])
  expect(mailsTo('xiringa@example.com', folder)).toMatchObject([{ subject: 'Tu cuenta se ha eliminado' }])
  await expect.poll(() => hers.cache.collection('accounts').find()).toEqual([])

  const diego = (await db.professionals.findOne({ 'personalData.email': member }))!
  await remove(member)
  expect(await naming(member, diego.userId)).toEqual([])
  expect(await db.workouts.count({ team: laura._id })).toBeGreaterThan(0)

  // A visitor who is paying for a place has an account, but no client record yet.
  const newcomer = { email: 'eva@example.com', emailKey: 'eva@example.com', roles: [], logins: [] }
  const { _id: accountId } = await db.accounts.insert(newcomer as never)
  const order = await db.orders.insert({ state: 'open', accountId } as never)
  await expect(remove(newcomer.email)).rejects.toThrow('Hay un pago en curso')
  await db.orders.remove(order._id)
  await remove(newcomer.email)
  expect(await db.accounts.get(accountId)).toBeUndefined()

  // Another studio has a link to hers in a text, and all studios use what she has given to the catalogue. Both remain.
  const link = { name: 'Yoga', description: `Mirad http://localhost/${laura._id}`, team: 'another studio' }
  const others = await db.videoSessions.insert(link as never)
  const picture = (await db.Images.findOne({ 'meta.team': laura._id }))!._id
  const program = { weeks: [{ images: [picture], session: { owner: laura._id } }] }
  const given = { name: 'Remo', public: true, owner: laura._id, ownerName: 'Laura', team: laura._id, program }
  const shared = await db.programs.insert(given as never)
  const javier = (await db.clients.findOne({ 'personalData.email': 'javier@cliente.example' }))!

  await lauras.call('uploadImage', { name: 'unfinished.png', type: 'image/png', size: 9 }, { type: 'landingPhoto' })

  // Logins have to end first: a client whose plan was just cancelled could buy it again, and nobody would cancel that.
  await enter('javier@cliente.example')
  const loginsLeft = new Set<Promise<number | undefined>>()
  stripe.setFaults(() => {
    loginsLeft.add(db.accounts.get(javier.userId).then((account) => account?.logins.length))
    return undefined
  })

  // A deletion that was interrupted is completed by the next one, which still writes to all clients.
  const clients = (await db.clients.find({})).map(({ personalData: { email } }) => email).sort()
  const { removeAll } = db.programs
  db.programs.removeAll = () => Promise.reject(new Error('No space'))
  await expect(remove(owner)).rejects.toThrow('No space')
  db.programs.removeAll = removeAll
  await remove(owner)
  expect(new Set(await Promise.all(loginsLeft))).toEqual(new Set([0]))
  expect((await db.mails.find({})).map(({ letter }) => letter.to).sort()).toEqual(clients)
  await db.mails.removeAll({})
  expect(await naming(owner, laura._id, laura.userId, '@cliente.example'))
    .toEqual(['Images', 'programs', 'videoSessions'])
  expect(await db.videoSessions.get(others._id)).toMatchObject(link)
  expect(await db.programs.get(shared._id)).toMatchObject({ ownerName: 'Korvana', program })
  expect(readdirSync(`${folder}/files`).every((name) => name.startsWith(picture))).toBe(true)
  // Nobody pays any longer, and no card is left that could be charged.
  const desk = stripe.platform.desk(laura.paymentsData!.stripe_user_id!)
  expect(desk.all('subscription').filter(({ status }) => status !== 'canceled')).toEqual([])
  expect(desk.all('payment_method').filter(({ customer }) => customer)).toEqual([])
  expect(await deletionOf(services, owner)).toBeUndefined()
})
