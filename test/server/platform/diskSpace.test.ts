import { expect, it, vi } from 'vitest'
import { refused, testTeam } from '../team'

const { server: { services: { database } }, db, owner } = await testTeam()

it('A change that does not fit on the disk is refused with that reason, logged in one line, and retried', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const full = Object.assign(new Error('could not extend file'), { code: '53100', severity: 'ERROR' })
  const lead = ['eva@example.com', 'Eva', 'Gil', owner.id] as const
  const writing = vi.spyOn(database, 'write').mockRejectedValueOnce(full)
  // Called directly on the connection, which does not repeat a refused call.
  await expect(owner.connection.call('saveLead', lead)).rejects.toMatchObject(refused('espacio libre'))
  expect(told.mock.calls).toEqual([[expect.stringContaining('El disco está lleno')]])
  writing.mockRejectedValueOnce(full)
  await owner.call('saveLead', ...lead)
  expect(writing).toHaveBeenCalledTimes(3)
  expect(await db.leads.count({ professionalId: owner.id })).toBe(1)
})
