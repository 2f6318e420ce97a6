import { expect, it } from 'vitest'
import { longAgo, type Member, refused, testTeam } from '../team'

const { server, db, owner, collaborator, stranger, client, newClient, newCollaborator, insert } = await testTeam()
const png = '\x89PNG\r\n\x1a\n'

const cookieOf = async ({ call }: Member) => `files=${(await call('fileKey')).key}`

async function upload(content: string): Promise<{ id: string; answer: Response }> {
  const body = Buffer.from(content, 'latin1')
  const file = { name: 'yo', type: 'image/png', size: body.length }
  const id = await client.call('uploadImage', file, { type: 'bodyPhoto' })
  const headers = {
    'Cookie': await cookieOf(client),
    'Tus-Resumable': '1.0.0',
    'Upload-Offset': '0',
    'Content-Type': 'application/offset+octet-stream',
  }
  return { id, answer: await fetch(`${server.address}/files/uploads/${id}`, { method: 'PATCH', headers, body }) }
}

it('A progress photo has to be an image, and a set needs at least one photo', async () => {
  const { id, answer } = await upload('<svg onload="alert(1)"/>')
  expect(await answer.json()).toEqual({ reason: 'La foto debe ser una imagen' })
  expect(await db.Images.get(id)).toBeUndefined()
  await expect(client.call('newPhotosForClient', client.id, null, null, null))
    .rejects.toMatchObject(refused('al menos una foto'))
})

it('Trainers get all photos that were saved, also those that only a task still shows', async () => {
  const ids = (await Promise.all([png, png, png, png].map(upload))).map(({ id }) => id)
  const [, ofSet, ofTask, ofRemovedSet] = ids
  const task = await insert('calEvents', { clientId: client.id, type: 'bodyPhoto', date: longAgo })
  await owner.subscribe('clientBodyPhotos', client.id)

  await client.call('newPhotosForClient', client.id, ofTask, null, null, task)
  await client.call('newPhotosForClient', client.id, null, ofRemovedSet, null)
  const { evolution } = (await db.clients.get(client.id))!
  for (const { date } of evolution.photos!) await owner.call('removePhotosForClient', client.id, date)
  await owner.call('newPhotosForClient', client.id, null, null, ofSet)
  expect(ids.filter((id) => owner.cache.collection('Images').get(id))).toEqual([ofSet, ofTask])
})

it('The link of a photo works only for the client and his current trainers, while they are signed in', async () => {
  const { id } = await upload(png)
  await client.call('newPhotosForClient', client.id, id, null, null)
  const colleague = await newCollaborator('Nora')
  const neighbour = await newClient('Eva', [colleague])
  const foreigner = await newClient('Luz', [], {}, stranger)

  for (const [trainer, own] of [[colleague, neighbour], [stranger, foreigner]] as const) {
    await expect(trainer.call('newPhotosForClient', own.id, id, null, null))
      .rejects.toMatchObject(refused('No encontramos la imagen'))
    // The upload of this photo was refused, too, but he has to read the real reason: the client is not his.
    await expect(trainer.call('newPhotosForClient', client.id, 'refused', null, null))
      .rejects.toMatchObject(refused('No tienes acceso'))
    // Even if the record of his own client named the photo, he would get neither the photo nor its link.
    await db.clients.update(own.id, ({ evolution }) => void (evolution.photos = [{ front: id, date: '' }]))
    await trainer.subscribe('clientBodyPhotos', own.id)
    await trainer.subscribe('clientBodyPhotos', client.id)
    expect(trainer.cache.collection('Images').get(id)).toBeUndefined()
  }

  const people = Object.entries({ client, owner, collaborator, colleague, neighbour, stranger, foreigner })
  const cookies = await Promise.all(people.map(([, person]) => cookieOf(person)))
  async function served(): Promise<string[]> {
    const answers = await Promise.all(cookies.map((Cookie) =>
      fetch(`${server.address}/files/Images/${id}`, { headers: { Cookie } })))
    return people.filter((_, index) => answers[index]?.ok).map(([name]) => name)
  }
  expect(await served()).toEqual(['client', 'owner', 'collaborator'])

  await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.collaboratorId = []))
  await client.call('logout')
  expect(await served()).toEqual(['owner'])
})
