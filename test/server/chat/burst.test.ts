import { expect, it, vi } from 'vitest'
import { testServer } from '../support'
import { testTeam } from '../team'

/** A server with the real limits. */
const { client, collaborator, givePhone, pushed, settled } = await testTeam({}, () => testServer({ LIMIT_FACTOR: '1' }))

it('Of a burst of messages the first arrive, and fewer still ring the phone', async () => {
  await givePhone(collaborator, 'phone')
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now())
  const write = () => client.call('addMessage', 'Eh', collaborator.id).then(() => 'sent', String)
  const outcomes = await Promise.all(Array.from({ length: 140 }, write)).finally(() => clock.mockRestore())
  expect(outcomes.filter((outcome) => outcome === 'sent')).toHaveLength(120)
  expect(outcomes.at(-1)).toContain('Has enviado demasiados mensajes seguidos.')
  await settled()
  expect(pushed).toHaveLength(5)
})
