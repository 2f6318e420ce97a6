import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Trainee, Trainer } from '@/both/platform/caller'
import { limit, Limits } from '@/server/platform/limits/limits'
import { usageOf } from '@/server/platform/limits/usage'

beforeAll(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
afterAll(() => void vi.restoreAllMocks())

const trainer = (accountId: string): Trainer =>
  ({ kind: 'trainer', role: 'collaborator', accountId, trainerId: accountId, teamId: 'team' })
const client = (accountId: string): Trainee =>
  ({ kind: 'client', accountId, clientId: accountId, teamId: 'team', trainerIds: [] })

it('40 trainers with 2,000 clients can store the data of a day, but not a hundred times as much', () => {
  const limits = new Limits(1)
  const write = (caller: Trainer | Trainee, megabytes: number) =>
    usageOf(limits, caller, '')().write({ written: megabytes * 1024 * 1024, hasGrown: true })
  for (let coach = 0; coach < 40; coach++) for (let call = 0; call < 30; call++) write(trainer(`t${coach}`), 1)
  for (let each = 0; each < 2000; each++) write(client(`c${each}`), 0.5)

  const greedy = () => { while (true) write(trainer('t0'), 10) }
  expect(greedy).toThrow('Has guardado demasiado en poco tiempo.')
  const many = () => { for (let each = 0; ; each++) write(client(`new${each}`), 100) }
  expect(many).toThrow('Tu equipo ha guardado demasiado en un día.')
  const quick = () => { while (true) write(trainer('t1'), 0) }
  expect(quick).toThrow('Has hecho demasiados cambios seguidos.')
  limits.close()
})

it('Invented clients use up the limit of their address, and not that of the studio', () => {
  const limits = new Limits(1)
  const write = (caller: Trainer | Trainee) =>
    usageOf(limits, caller, '203.0.113.1')().write({ written: 100 * 1024 * 1024, hasGrown: true })
  const flood = () => { for (let each = 0; ; each++) write({ ...client(`made up ${each}`), isUninvited: true }) }
  expect(flood).toThrow('ha guardado demasiado en un día.')
  for (const caller of [trainer('t0'), client('accepted')]) expect(() => write(caller)).not.toThrow()
  limits.close()
})

it('Writes after the first commit of a call are counted, but not refused any more', () => {
  const limits = new Limits(1)
  const newCall = usageOf(limits, { kind: 'visitor' }, '203.0.113.1')
  const call = newCall()
  const written = (characters: number) => ({ written: characters, hasGrown: true })
  call.write(written(1))
  call.write(written(1e9))
  expect(() => newCall().write(written(1))).toThrow('Has guardado demasiado')
  limits.close()
})

it('Nobody waits longer for a limit because the clock was set back', () => {
  const limits = new Limits(1)
  const once = limit('once', { most: 1, per: 'minute', reason: '' })('somebody')
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000)
  limits.add(once)
  clock.mockRestore()
  expect(() => limits.check(once)).toThrow('en un minuto.')
  limits.close()
})
