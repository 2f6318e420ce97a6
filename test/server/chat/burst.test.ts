import { expect, it, vi } from 'vitest'
import { testServer } from '../support'
import { testTeam } from '../team'

/** A server with the real limits. */
const { client, collaborator, givePhone, pushed, settled } = await testTeam({}, () => testServer({ LIMIT_FACTOR: '1' }))

it('Only the first five messages of a burst ring the phone', async () => {
  await givePhone(collaborator, 'phone')
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  const write = () => client.call('addMessage', 'Eh', collaborator.id)
  await Promise.all(Array.from({ length: 140 }, write)).then(settled).finally(() => clock.mockRestore())
  expect(pushed).toHaveLength(5)
})
