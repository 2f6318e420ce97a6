import { expect, it } from 'vitest'
import { longAgo, type Member, refused, testTeam } from '../team'

const { db, owner, collaborator, stranger, client, newClient, insert, givePhone, pushed } = await testTeam({
  owner: { personalData: { name: 'Laura', surname: 'Gil', business: 'Estudio Gil' } },
})

async function uploaded(by: Member, visibleAllClients: boolean) {
  const meta = { team: owner.id, professionalId: by.id, createdAt: longAgo }
  const docId = await insert('Documents', { name: 'guia.pdf', size: 1, type: 'application/pdf', meta })
  return { name: 'Guía', description: '', visibleAllClients, docId }
}

it('Only the owner can notify active clients of a document, in fixed words, and only if all may read it', async () => {
  await givePhone(client, 'marta')
  await givePhone(await newClient('Lola', [], {}, stranger), 'ajena')
  await givePhone(await newClient('Eva', [], { subscriptionData: { archived: true } }), 'archivada')
  await collaborator.call('addDocument', await uploaded(collaborator, true), 'Aviso')
  await owner.call('addDocument', await uploaded(owner, false), 'Aviso')
  await owner.call('addDocument', await uploaded(owner, true), false)
  await owner.call('addDocument', { ...await uploaded(owner, true), name: 'Para todos' }, 'Entra en otra web')

  const heading = '🗂Estudio Gil te ha compartido un nuevo documento'
  const notice = { heading, text: 'Para todos', route: 'viewDocuments', isOneOfMany: true }
  await expect.poll(() => pushed).toEqual([[['marta'], notice]])
})

it('An uploaded file can become only one document, and is deleted with it and with every access to it', async () => {
  const entry = await uploaded(owner, false)
  await expect(collaborator.call('addDocument', entry, false))
    .rejects.toMatchObject(refused('No encontramos el archivo'))
  const id = await owner.call('addDocument', entry, false)
  await expect(owner.call('addDocument', entry, false)).rejects.toMatchObject(refused('ya está en tu librería'))

  const other = await owner.call('addDocument', await uploaded(owner, false), false)
  for (const each of [id, other]) await owner.call('newAccessToDocument', each, client.id)
  await owner.call('removeDoc', id)
  expect((await db.clients.get(client.id))?.documents).toEqual([other])
  expect(await db.Documents.get(entry.docId)).toBeUndefined()
})
