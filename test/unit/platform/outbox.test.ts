import { expect, it, vi } from 'vitest'
import { loseFiles } from '@/client/platform/connection/outbox'

const device = vi.hoisted(() => new Map<string, object>())
vi.mock('@/client/platform/device/database', () => ({
  kept: async () => new Map(device),
  keep: async (_: string, key: string, value?: object) => (value ? device.set(key, value) : device.delete(key)),
}))

it('Pending calls no longer name a photo that was given up when its owner signed out', async () => {
  const kept = (seed: string, args: unknown[], begun: object, value: object) =>
    device.set(seed, { seed, accountId: 'ana', at: 1, args, from: { draft: seed, begun, value } })
  const day = '2026-05-04'
  kept('set', ['ana', 'lost', null], { day, photos: {} }, { day, photos: { front: 'lost' } })
  kept('half', ['ana', 'lost', 'there'], { photos: {} }, { photos: { front: 'lost', side: 'there' } })
  kept('recipe', [{ name: 'Crema', images: ['lost', 'there'] }], { name: '' }, { name: 'Crema', photos: ['lost'] })
  // A call whose form was sent as it had been opened, on purpose.
  kept('session', ['ana', day], { day }, { day })
  await loseFiles('ana', ['lost'])
  expect([...device.values()]).toMatchObject([
    { args: ['ana', null, 'there'], from: { value: { photos: { side: 'there' } } } },
    { args: [{ name: 'Crema', images: ['there'] }], from: { value: { name: 'Crema', photos: [] } } },
    { args: ['ana', day] },
  ])
  expect(JSON.stringify([...device.values()])).not.toContain('lost')
})
