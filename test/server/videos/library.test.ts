import { expect, it } from 'vitest'
import { refused, testTeam } from '../team'

const { owner, insert } = await testTeam()

const written = { name: 'Yoga', url: 'https://example.com/yoga', description: '', tags: [], visibility: -1 as const }
const classes = [['Yoga (suave)', ['Calma']], ['Yoga fuerte', ['Calma', 'Core']], ['Abdomen', ['Core']]] as const
for (const [index, [name, tags]] of classes.entries()) {
  const createdAt = `2026-01-0${index + 1}T00:00:00.000Z`
  await insert('videoSessions', { ...written, name, tags, team: owner.id, removed: false, createdAt })
}

it.each([
  ['', 2, [], 'or', ['Abdomen', 'Yoga fuerte']],
  ['yoga', 0, [], 'or', ['Yoga (suave)', 'Yoga fuerte']],
  ['(', 12, [], 'or', ['Yoga (suave)']],
  ['', 12, ['Calma', 'Core'], 'and', ['Yoga fuerte']],
  ['', 12, ['Core', 'Otra'], 'or', ['Abdomen', 'Yoga fuerte']],
] as const)('The search "%s", limit %i, tags %j (%s), finds %j', async (keyword, limit, tags, combination, found) => {
  const listed = () => owner.cache.collection('videoSessions').find().map(({ name }) => name).sort()
  const close = await owner.subscribe('allVideoSessions', keyword, limit, [...tags], combination)
  expect(listed()).toEqual(found)
  close()
  await expect.poll(listed).toEqual([])
})

it('The link of a recorded class has to be a web address', async () => {
  const id = await owner.call('addVideoSessionPrivate', written)
  const hostile = { ...written, url: 'javascript:alert(1)' }
  await expect(owner.call('addVideoSessionPrivate', hostile)).rejects.toMatchObject(refused('empiece por http'))
  await expect(owner.call('updateVideoSession', hostile, id)).rejects.toMatchObject(refused('empiece por http'))
})
