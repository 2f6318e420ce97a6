import { existsSync, writeFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, expect, it, vi } from 'vitest'
import { jobs } from '@/server/declarations'
import { daysFromNow } from '@/server/demo/days'
import { pathOf } from '@/server/platform/files/folder'
import { sweepMails } from '@/server/platform/mail/files'
import { mailsTo } from '../../mails'
import { memberPassword, testServer, unique } from '../support'
import { longAgo, refused, testTeam } from '../team'

const { server, db, owner, newOwner, newClient, absentClient, insert, visitor } =
  await testTeam({}, () => testServer({ MAIL_URL: '' }))
const { database } = server.services
const archived = { subscriptionData: { archived: true } }
afterEach(() => void vi.restoreAllMocks())

/** Runs `happen` inside transactions, before each statement that begins with `statement`. */
function before(statement: string, happen: () => Promise<unknown>): void {
  const { hold } = database
  vi.spyOn(database, 'hold').mockImplementation(async () => {
    const connection = await hold()
    return {
      ...connection,
      async query(sql, values) {
        if (sql.startsWith(statement)) await happen()
        return connection.query(sql, values)
      },
    }
  })
}

it('If deleting a client fails, his account and his pictures are kept', async () => {
  const { id, accountId } = await newClient('Rota', [], archived)
  const picture = await insert('Images', { meta: { clientId: id } })
  const path = pathOf(server.services, picture)
  writeFileSync(path, 'foto')
  const left = async () => [!!(await db.accounts.get(accountId)), !!(await db.Images.get(picture)), existsSync(path)]

  vi.spyOn(console, 'error').mockImplementation(() => {})
  before('DELETE FROM "clients"', () => Promise.reject(new Error('No space')))
  await expect(owner.call('deleteClient', id)).rejects.toMatchObject(refused('Algo ha ido mal'))
  expect(await left()).toEqual([true, true, true])
  vi.restoreAllMocks()
  await owner.call('deleteClient', id)
  expect(await left()).toEqual([false, false, false])
})

it('A client\'s mails, queued or stored as files, are deleted with him, other mail files after a week', async () => {
  const { id, email } = await newClient('Mara', [], archived)
  for (const to of [email, owner.email]) await server.services.mail.send({ to, subject: 'Tu sesión', text: 'Hola' })
  for (const to of [email, owner.email]) await insert('mails', { letter: { to } })
  const left = () => [email, owner.email].map((to) =>
    mailsTo(to, server.folder).filter(({ subject }) => subject !== 'Tu cuenta se ha eliminado').length)
  await owner.call('deleteClient', id)
  await server.services.background.finish()
  expect(await db.mails.find({}, ['letter.to'])).toMatchObject([{ letter: { to: owner.email } }])
  expect(left()).toEqual([0, 1])
  const sweep = (days: number) => sweepMails.run(server.services, new Date(Date.now() + days * 86_400_000))
  await sweep(6)
  expect(left()).toEqual([0, 1])
  await sweep(8)
  expect(left()).toEqual([0, 0])
})

it('A client cannot be reactivated while he is being deleted', async () => {
  const id = await absentClient('Ida', [], archived)
  const page = visitor()
  await page.signIn(owner.email, memberPassword)
  let reactivating: Promise<unknown> | undefined
  before('DELETE FROM "accounts"', () => {
    reactivating = page.call('reactivateClient', id).catch((error: unknown) => error)
    return pause(300)
  })
  await owner.call('deleteClient', id)
  expect(await reactivating).toMatchObject({ reason: expect.stringMatching(/ya no existe|acceso/) })
  expect(await db.clients.get(id)).toBeUndefined()
})

it('If two visitors sign up for the last place, only one gets it, however slow the database is', async () => {
  const trainer = await newOwner('Llena', { paymentsData: { maxActiveClients: 1 } })
  const pages = [visitor(), visitor()]
  for (const page of pages) {
    const email = `${unique('eva')}@example.com`
    await page.call('userSignup', email, 'secreto')
    await db.accounts.updateAll({ emailKey: email }, (account) => void delete account.isUnconfirmed)
  }
  const answers = {
    name: 'Eva', surname: 'Gil', birthdate: '1990-01-01', weight: '60', height: '170',
    parq1: 'no', parq2: 'no', parq3: 'no', parq4: 'no', parq5: 'no', parq6: 'no', parq7: 'no',
  } as const
  before('INSERT INTO "clients"', () => pause(200))
  const results = await Promise.allSettled(pages.map((page) => page.call('createClient', answers, trainer.id)))
  expect(results.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: refused('plazas libres') }])
})

it('If two trainers tag clients at the same moment, the filter gets both tags', async () => {
  const [one, other] = [await absentClient('Una'), await absentClient('Otra')]
  const page = visitor()
  await page.signIn(owner.email, memberPassword)
  const tag = async ({ call }: Pick<typeof owner, 'call'>, name: string, id: string) => {
    await call('addMultiTagsClient', [name], [id])
    await call('updateClientTagsOfProfessional')
  }
  let second: Promise<unknown> | undefined
  before('SELECT version, doc FROM "professionals"', async () => {
    if (second) return
    second = tag(page, 'dos', other)
    await pause(300)
  })
  await tag(owner, 'uno', one)
  await second
  expect((await db.professionals.get(owner.id))?.clientTags).toEqual(['dos', 'uno'])
})

it('Somebody who repeats another person\'s call does not get its answer', async () => {
  const [id, seed] = [await absentClient('Suya'), unique('seedofacall')]
  await owner.connection.call('archiveClient', [id], seed)
  const stranger = await newOwner('Otra')
  const heard: string[] = []
  stranger.sockets().at(-1)!.on('message', (data: Buffer) => heard.push(data.toString()))
  stranger.sockets().at(-1)!.send(JSON.stringify(['call', 999, 'archiveClient', [id], seed, true]))
  await expect.poll(() => heard.join()).toMatch(/"refused",999,"[^"]*acceso/)
})

it('Compliance is recalculated every night, even for clients who have stopped training', async () => {
  const clientId = await absentClient('Parada')
  const date = daysFromNow(-3)
  await insert('calEvents', { clientId, type: 'workout', date, completed: false, createdAt: longAgo })
  await jobs.recountCompliance.run(server.services, new Date())
  expect((await db.clients.get(clientId))?.subscriptionData.compliance).toEqual({ day: 100, week: 0, month: 0 })
})

it('A reactivated client has the compliance of today, not of the day on which he was archived', async () => {
  const clientId = await absentClient('Vuelta', [], archived)
  await insert('calEvents', { clientId, type: 'workout', date: daysFromNow(-3), completed: false, createdAt: longAgo })
  await owner.call('reactivateClient', clientId)
  const week = async () => (await db.clients.get(clientId))?.subscriptionData.compliance.week
  await expect.poll(week).toBe(0)
})
