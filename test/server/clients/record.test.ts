import { expect, it } from 'vitest'
import { fieldsOf } from '../support'
import { testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const record = {
  imgId: 'i', tags: ['t'], nutrition: { plan: [] }, notifications: { chat: true },
  evolution: { height: '170', metrics: [{ id: 'm' }], checks: [], photos: [] },
  internal: 'SECRETO',
}
const { owner, collaborator, client, newClient } = await testTeam({ client: record }, unreliableServer)
const people = { owner, collaborator, client }

const subscription = 'subscriptionData: collaboratorId compliance plan_name professionalId status'
const forHimself =
  '_id; createdAt; evolution: height; imgId; notifications: chat; personalData: email name surname; '
  + `${subscription}; tags; userId`
const forTrainers =
  '_id; createdAt; evolution: checks height metrics photos; imgId; notifications: chat; nutrition: plan; '
  + `personalData: email name surname; ${subscription}; tags; userId`

it.each([
  ['clientProfileByUserIdBasic', 'client', client.accountId, forHimself],
  ['clientProfileByID', 'owner', client.id, forTrainers],
  ['clientProfileByID', 'collaborator', client.id, forTrainers],
] as const)('%s sends the %s only those fields of a client that are needed', async (name, to, id, fields) => {
  const close = await people[to].subscribe(name, id)
  const records = people[to].cache.collection('clients').find()
  expect(records.map(({ _id }) => _id)).toEqual([client.id])
  expect(fieldsOf(records[0])).toBe(fields)
  close()
})

it('The id of somebody else in the same team gives access to nothing', async () => {
  const otherClient = await newClient('Eva', [], record)
  await collaborator.subscribe('professionalProfile', owner.accountId)
  await collaborator.subscribe('clientProfileByID', otherClient.id)
  await client.subscribe('clientProfileByUserIdBasic', otherClient.accountId)
  await client.subscribe('clientProfile', otherClient.accountId)
  await client.subscribe('clientProfileByID', client.id)
  for (const { cache } of [collaborator, client]) {
    expect([...cache.collection('professionals').find(), ...cache.collection('clients').find()]).toEqual([])
  }
  const refused = { reason: 'No tienes permiso para hacer esto.' }
  await expect(collaborator.call('findTeamProf', collaborator.id)).rejects.toMatchObject(refused)
  await expect(collaborator.call('allCollaborators', collaborator.accountId)).rejects.toMatchObject(refused)
})
