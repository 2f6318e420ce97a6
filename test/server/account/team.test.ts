import { expect, it } from 'vitest'
import { transaction } from '@/server/platform/transaction'
import { updates } from '@/server/updates'
import { mailsTo } from '../../mails'
import { memberPassword, testServer, unique } from '../support'
import { longAgo, refused, testTeam } from '../team'

const { server, db, owner, newOwner, newCollaborator, newClient, absentClient, insert, visitor } =
  await testTeam({}, () => testServer({ WEB_DOMAIN: 'korvana.example' }))

it('The compliance of a trainer is the mean of his own clients', async () => {
  const member = await newCollaborator('Alba')
  const complying = (week: number, more = {}) =>
    ({ subscriptionData: { compliance: { day: 0, week, month: 50 }, ...more } })
  for (const fields of [complying(80), complying(45), complying(0, { archived: true })]) {
    await absentClient('Eva', [member, owner], fields)
  }
  const mean = { day: 0, week: 63, month: 50 }
  const listed = (await owner.call('allCollaborators')).find(({ _id }) => _id === member.id)
  expect(listed?.subscriptionData.compliance).toEqual(mean)
  // The owner is not in that list. His own figures are in his record.
  await expect.poll(async () => (await db.professionals.get(owner.id))?.subscriptionData.compliance).toEqual(mean)
})

it('Somebody who has an account already cannot be invited to the team until it is deleted', async () => {
  const { id, email } = await newCollaborator('Dora')
  const invite = () =>
    owner.call('addGuest', { email: email.toUpperCase(), name: 'Dora', surname: 'Gil', type: 'collaborator' })
  await expect(invite()).rejects.toMatchObject(refused('Ya existe una cuenta'))
  // The message does not advise to wait until her trainer deletes her, which is only for clients.
  await expect(owner.call('addGuest', { email, name: 'Dora', surname: 'Gil', type: 'client' }))
    .rejects.toMatchObject(refused('Invítala con otro email.'))
  await owner.call('deleteCollaborator', id)
  await expect(invite()).resolves.toHaveProperty('url')
})

it.each([
  ['an app of its own', { android: 'https://android.example/norte' }, 'client', 'norte.korvana.example/checkout-form/'],
  ['no such app', undefined, 'collaborator', 'app.korvana.example/invitacion-equipo/'],
] as const)('Invitations have the name and the web address of a team with %s', async (_, linkToStores, type, start) => {
  const personalData = { business: 'ESTUDIO', subdomain: linkToStores ? 'norte' : 'sur', linkToStores }
  const inviting = await newOwner('Hugo', { personalData })
  const email = `${unique('nora')}@example.com`
  await inviting.call('addGuest', { email, name: 'Nora', surname: 'Gil', type })
  const from = 'ESTUDIO <hola@korvana.example>'
  expect(mailsTo(email, server.folder)).toMatchObject([{ from, links: [expect.stringContaining(`https://${start}`)] }])
})

it('A collaborator cannot be removed while he has clients who are not archived', async () => {
  const member = await newCollaborator('Bea')
  const clientId = await absentClient('Eva', [member])
  const remove = () => owner.call('deleteCollaborator', member.id)
  await expect(remove()).rejects.toMatchObject({ reason: 'Este colaborador tiene clientes asignados' })
  await owner.call('archiveClient', clientId)
  await expect(owner.call('deleteCollaborator', owner.id)).rejects.toMatchObject(refused('no es de tu equipo'))
  await remove()
  expect((await db.clients.get(clientId))?.subscriptionData.collaboratorId).toEqual([])
})

it('When an owner works alone again, all clients are assigned to him, as an update does for old data', async () => {
  const alone = await newOwner('Marc')
  const [first, last] = [await newCollaborator('Iris', {}, alone), await newCollaborator('Noa', {}, alone)]
  const ids = [
    await absentClient('Eva', [], {}, alone),
    await absentClient('Leo', [last], { subscriptionData: { archived: true } }, alone),
  ]
  const trainersOf = async (clientId: string) => (await db.clients.get(clientId))?.subscriptionData.collaboratorId
  await alone.call('deleteCollaborator', first.id)
  expect(await trainersOf(ids[0]!)).toEqual([])
  await alone.call('deleteCollaborator', last.id)
  // As a page does that was opened when there were collaborators.
  await alone.call('deassignPt', alone.id, ids[0]!)
  expect(await Promise.all(ids.map(trainersOf))).toEqual([[alone.id], [alone.id]])

  const former = await absentClient('Sara', [], {}, alone)
  const ofTeam = await absentClient('Hugo')
  const update = updates.find(({ name }) => name.startsWith('who works alone'))!
  await transaction(server.services, (context) => update.run(context))
  expect([await trainersOf(former), await trainersOf(ofTeam)]).toEqual([[alone.id], []])
})

it('A removed collaborator loses access at once, and what he has created goes to the owner', async () => {
  const form = (name: string) => ({ name, automatic: true, questions: [{ question: '¿Qué tal?' }] })
  const member = await newCollaborator('Carlos', { forms: [form('Hábitos'), form('Lesiones')] })
  await db.professionals.update(owner.id, (team) => void (team.forms = [form('Hábitos')]))
  const his = { owner: member.id, ownerName: 'Carlos Gil' }
  const made = { ...his, team: owner.id, public: false, removed: false, createdAt: longAgo }
  const workoutId = await insert('workouts', { ...made, name: 'De Carlos', exercises: [] })
  const libraries =
    ['exercises', 'filesForClients', 'food', 'nutritionPlans', 'programs', 'recipes', 'videoSessions'] as const
  for (const library of libraries) await insert(library, { ...made, _id: `${library}-de-carlos`, name: 'De Carlos' })
  const email = 'lia@cliente.example'
  const guestId = await insert('guests', { professionalId: member.id, type: 'client', email, createdAt: longAgo })
  const joined = { professionalId: owner.id, type: 'collaborator', email: member.email, enrolledAt: longAgo }
  const invitationId = await insert('guests', joined)
  const noted = { owner: member.id, team: owner.id, date: longAgo, removed: false }
  const forAll = await insert('calEventsProf', { ...noted, title: 'Reunión', visibilityPublic: true })
  const forHim = await insert('calEventsProf', { ...noted, title: 'Fisioterapeuta', visibilityPublic: false })
  const { _id: productId } = await member.call('addAddonProduct', {
    name: 'Consulta', description: 'Una hora', price: '30', visibleAllClients: 'false',
  })
  const client = await newClient('Nora', [member])
  await member.call('addMessage', 'Hola', owner.id, 'team')
  await owner.call('addMessage', 'Errata', member.id, 'team')
  await member.call('addMessage', 'Descansa el jueves', client.id, 'clients')
  const waiting = await newClient('Javier', [member])
  await waiting.call('addMessage', '¿Lo pasamos al viernes?', member.id, 'clients')
  for (const { id } of [client, waiting]) await owner.call('deassignPt', member.id, id)
  await member.subscribe('workoutById', workoutId)
  const seen = ({ cache }: typeof owner) => cache.collection('workouts').find().length
  expect(seen(member)).toBe(1)

  await owner.call('deleteCollaborator', member.id)
  await expect.poll(() => seen(member)).toBe(0)
  await expect(member.call('findTeamProf')).rejects.toHaveProperty('reason')
  await expect(visitor().call('login', member.email, memberPassword)).rejects.toHaveProperty('reason')

  await owner.subscribe('workoutById', workoutId)
  expect(seen(owner)).toBe(1)
  await owner.call('removeWorkout', workoutId)
  for (const library of libraries) {
    expect(await db[library].get(`${library}-de-carlos`), library)
      .toMatchObject({ owner: owner.id, ownerName: 'Laura Gil' })
  }
  // His automatic forms went only to his own new clients, so they must not go to those of the whole team now.
  expect((await db.professionals.get(owner.id))?.forms?.map(({ name, automatic }) => [name, automatic]))
    .toEqual([['Hábitos', true], ['Hábitos (Carlos Gil)', false], ['Lesiones', false]])
  expect((await db.guests.get(guestId))?.professionalId).toBe(owner.id)
  expect(await db.calEventsProf.get(forAll)).toBeDefined()
  // Nobody could read or delete the private event any more, and the invitation would still say that he has an account.
  expect([await db.calEventsProf.get(forHim), await db.guests.get(invitationId)]).toEqual([undefined, undefined])
  expect((await db.addons.get(productId))?.professionalId).toBe(owner.id)

  // Both clients get the mark of unread messages, and so find out in the chat that nobody will answer.
  const isMarked = async ({ id }: typeof client) => (await db.clients.get(id))?.notifications?.chat
  expect([await isMarked(waiting), await isMarked(client)]).toEqual([true, true])

  // His messages can still be read, but not answered, even after one of them was taken back.
  await owner.call('removeMessage', (await db.messages.findOne({ content: 'Errata' }))!._id)
  for (const [reader, words] of [[owner, 'Hola'], [client, 'Descansa el jueves']] as const) {
    await reader.subscribe(reader === owner ? 'allConversationsTeam' : 'allConversationsClients')
    await reader.subscribe('allMessagesOfId', member.id, 10)
    expect(reader.cache.collection('conversations').find(({ lastMessageText }) => lastMessageText === words))
      .toMatchObject([{ active: false }])
    expect(reader.cache.collection('messages').find()).toMatchObject([{ content: words }])
    await expect(reader.call('addMessage', '¿Sigues?', member.id, 'team')).rejects.toMatchObject(refused('escribir'))
    await reader.call('readMessage', member.id, reader.id)
  }
  expect((await db.professionals.get(owner.id))?.notifications?.chat).toBe(false)
  for (const { id } of [client, waiting]) {
    for (const step of ['archiveClient', 'deleteClient'] as const) await owner.call(step, id)
  }
  expect(await db.conversations.count({ professionalId: member.id })).toBe(0)
})

it('A collaborator can be removed even if there is no room for his forms in the owner\'s record', async () => {
  const team = await newOwner('Pilar')
  const forms = [{ name: 'Largo', automatic: false, questions: [{ question: 'a'.repeat(1.5 * 2 ** 20) }] }]
  const member = await newCollaborator('Hugo', { forms }, team)
  await db.professionals.update(team.id, (owner) => void (owner.forms = forms))
  await team.call('deleteCollaborator', member.id)
  expect(await db.professionals.get(member.id)).toBeUndefined()
})
