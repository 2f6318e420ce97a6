import { bodyWeightId } from '@/both/evolution/metrics'
import { entryDate, measured, restingPulse } from '@/server/demo/evolution/checks'
import { startBrowser, timeToShow } from './browser'
import { medianOf, tell } from './figures'
import { startStudio } from './studio'

/** Measures the first visit to the evolution of a client who has been measured every week for six years. */

const { server, trainer, newClient, close } = await startStudio({ idle: false })
const checks = Array.from({ length: 300 }, (_, week) => measured(70 + (week % 40) / 4, 60, entryDate(-7 * week)))
const metrics = [{ id: bodyWeightId, name: 'Peso corporal', unit: 'kg' }, restingPulse]
const client = await newClient({ evolution: { metrics, checks } })
const browser = await startBrowser(server)

const visits = [
  ['the trainer\'s', trainer, `/clientes/${client.id}/evolucion`, 'desk'],
  ['the client\'s', client, '/metricas', 'phone'],
] as const
for (const [whose, member, path, screen] of visits) {
  const wait = await medianOf(5, async () => {
    const page = await browser.newPage(screen, member)
    return timeToShow(page, path, 'canvas[width]').finally(() => page.close())
  })
  tell(`${whose} page to the chart and the table of 300 checks`, wait, ' ms')
}

await browser.close()
await close()
