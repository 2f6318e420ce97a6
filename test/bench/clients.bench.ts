import { setTimeout as pause } from 'node:timers/promises'
import { daysFromNow } from '@/server/demo/days'
import { memberPassword, testMember, type TestPage, testPage } from '../server/support'
import { startBrowser, timeToShow } from './browser'
import { longestWaitDuring, median, medianOf, tell, timeOf } from './figures'
import { startStudio, trainedForAYear } from './studio'

/** Measures a studio of 2,000 clients: how long it takes to open, and what changes cost while others have it open. */

const { server, db, trainer, close } = await startStudio()
const clients = await Promise.all(Array.from({ length: 2000 }, (_, index) =>
  db.clients.insert(trainedForAYear(trainer.id, index))))

await firstRows()
await waits()
await changes()
await close()

async function firstRows(): Promise<void> {
  const browser = await startBrowser(server)
  const signIns: number[] = []
  const returns: number[] = []
  for (let i = 0; i < 7; i++) {
    const page = await browser.newPage('phone')
    await timeToShow(page, '/login', 'input[type=password]')
    signIns.push(await timeOf(async () => {
      await page.getByLabel('Nombre de usuario o email').fill(trainer.email)
      await page.getByLabel('Contraseña', { exact: true }).fill(memberPassword)
      await page.keyboard.press('Enter')
      await page.waitForFunction(() => document.querySelector('[data-row-id]'))
    }))
    returns.push(await timeToShow(page, '/clientes', '[data-row-id]'))
    await page.close()
  }
  await browser.close()
  tell('a sign-in to the first of 2000 clients', median(signIns), ' ms')
  tell('the page to the first of 2000 clients, when signed in', median(returns), ' ms')
}

/** Measures how long others wait for work with many clients, which blocks the embedded database. */
async function waits(): Promise<void> {
  const ids = clients.map(({ _id }) => _id)
  const colleague = await testMember(server, 'collaborator', 'Diego', {
    subscriptionData: { teamProfessional: trainer.id },
  })
  colleague.close()
  const [day, nextDay] = [daysFromNow(7), daysFromNow(8)]
  const taking = ids.slice(0, 1000)
  let classId = ''
  const planClass = async () => {
    classId = await trainer.call(
      'createMeeting', 'public', day, 'Clase', '', day, 60, 'Europe/Madrid', taking, '', 'online', 'live', false, 0,
    )
  }
  const editClass = (title: string, at: string) =>
    trainer.call(
      'editMeeting', 'public', at, classId, title, '', at, 60, 'Europe/Madrid', taking, '', 'online', 'live', false, 0,
    )
  const work = {
    'the list of 2000 clients opens': async () =>
      (await trainer.subscribe('allClientsIncludingArchivedOnlyPersonalData'))(),
    'a class for 1000 is planned': planClass,
    'a class of 1000 gets another name': () => editClass('Fuerza', day),
    'a class of 1000 is moved': () => editClass('Fuerza', nextDay),
    'a class of 1000 is deleted': () => trainer.call('deleteMeeting', classId),
    '2000 clients get a tag': () => trainer.call('addMultiTagsClient', ['Todos'], ids),
    '2000 clients are assigned': () => trainer.call('assignClientToCollaborator', colleague.id, ids),
    '2000 clients get a message': () =>
      trainer.call('addMessageToMultipleClients', 'Hola', 'clients', ids.map((_id) => ({ _id }))),
  }
  // Sends no mails, because the addresses of these clients are not confirmed.
  server.services.mail.send = () => pause(0)
  const save = () => db.leads.insert({ email: '', name: '', surname: '', professionalId: '', createdAt: '' })
  for (const [name, act] of Object.entries(work)) {
    tell(`others wait at most, while ${name}`, await longestWaitDuring(act, save), ' ms')
  }
}

/** Measures a change of a client in the worst case: everybody who is online sees the client. */
async function changes(): Promise<void> {
  let count = 0
  const change = () => {
    const { _id } = clients[count++ % clients.length]!
    return timeOf(() => trainer.call('addMultiTagsClient', [`Nueva ${count}`], [_id]))
  }
  const open = (page: TestPage) => page.subscribe('allClientsIncludingArchivedOnlyPersonalData')
  await open(trainer)
  await medianOf(200, change)
  const alone = await medianOf(300, change)

  const others = Array.from({ length: 49 }, () => testPage(server))
  const { accountId, token } = await trainer.signIn(trainer.email, memberPassword)
  await Promise.all(others.map(async (page) => {
    await page.call('resume', accountId, token)
    await open(page)
  }))
  const together = await medianOf(300, change)
  tell('a change of a client with one trainer online', alone, ' ms')
  tell('a change of a client with 50 trainers online', together, ' ms')
  for (const page of others) page.close()
}
