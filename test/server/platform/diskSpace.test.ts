import { expect, it, vi } from 'vitest'
import { refused, testTeam } from '../team'

const { server: { services: { database } }, db, owner } = await testTeam()

it('A change that finds no room on the disk is refused as such, and told in one line', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const full = Object.assign(new Error('could not extend file'), { code: '53100', severity: 'ERROR' })
  const save = () => owner.call('saveLead', 'eva@example.com', 'Eva', 'Gil', owner.id)
  const writing = vi.spyOn(database, 'write').mockRejectedValue(full)
  await expect(save()).rejects.toMatchObject(refused('espacio libre'))
  expect(told.mock.calls).toEqual([[expect.stringContaining('El disco está lleno')]])
  writing.mockRestore()
  await save()
  expect(await db.leads.count({ professionalId: owner.id })).toBe(1)
})
