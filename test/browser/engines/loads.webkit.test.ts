import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { midnight } from '@/server/demo/days'
import { simple } from '@/server/demo/training/items'
import { startLine } from '../../line'
import { startTestServer } from '../../server/support'
import { testTeam } from '../../server/team'
import { sees, signIn } from './screen'
import { openWebKit } from './webkit'

const { server, client, insert } = await testTeam(undefined, () => startTestServer({ page: 'build/page' }))

it('A client who quickly changes from screen to screen still sees what they contain, even offline', async () => {
  const workout = { name: 'Pierna', description: '', exercises: [simple('Plancha', 2, '10', 60)] }
  await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false, removed: false, workout,
  })
  const line = await startLine(Number(new URL(server.address).port))
  const screen = await openWebKit(`http://localhost:${line.port}`, 390)
  await signIn(screen, client)
  await sees(screen, 'Plancha')
  const isKept = () => screen.run('return caches.match("/dashboard-cliente").then(Boolean)')
  await expect.poll(isKept).toBe(true)

  // Each page is left at another moment of its reading and writing on the device.
  for (let load = 0; load < 16; load++) {
    await screen.open(load % 2 ? '/chat' : '/dashboard-cliente')
    await pause(300 + 100 * load)
  }
  line.cut()
  await screen.open('/dashboard-cliente')
  await sees(screen, 'Plancha')
})
