import { describe, expect, it } from 'vitest'
import { mostMetrics } from '@/both/evolution/metrics'
import { longAgo, refused, testTeam } from '../team'

const { server, db, owner, collaborator, stranger, client, newOwner, absentClient, read } = await testTeam()

describe('The settings of a trainer', () => {
  const metric = { id: 'pulse', name: 'Pulso', unit: 'ppm', date: longAgo }
  const changes: [name: string, args: unknown[], after: object][] = [
    ['newCustomMetricForProfessional', [metric], { customMetrics: [metric] }],
    ['deleteCustomMetricForProfessional', ['pulse'], { customMetrics: [] }],
    ['chatPreferences', ['no'], { preferences: { chat: { withAll: 'no' } } }],
    ['chatWelcomeMsg', ['¡Hola!'], { preferences: { chat: { withAll: 'no', welcomeMsg: '¡Hola!' } } }],
    ['chatWelcomeMsg', [''], { preferences: { chat: { withAll: 'no', welcomeMsg: false } } }],
    [
      'printConfig',
      [true, false],
      { preferences: { chat: { withAll: 'no' }, print: { workout: true, nutriPlan: false } } },
    ],
    ['notifyConfig', [true], { preferences: { notify: { calEvent: true } } }],
    ['bookingPreferences', ['day'], { bookingPreferences: { bookSince: 'day' } }],
    ['changeAppMenu', [owner.accountId, 'sessions'], { appFooterType: 'sessions' }],
    ['insertPixelAds', [' 123 '], { personalData: { adsPixel: '123' } }],
    ['deletePixelAds', [], { personalData: { adsPixel: '' } }],
    ['insertPixelFb', ['456'], { personalData: { fbPixel: '456' } }],
    ['deletePixelFb', [], { personalData: { fbPixel: '' } }],
  ]

  it.each(changes)('are changed by %s %j, and nobody else\'s are', async (name, args, after) => {
    const others = () => Promise.all([read('professionals', collaborator.id), read('professionals', stranger.id)])
    const before = await others()
    await owner.connection.call(name, args)
    expect(await read('professionals', owner.id)).toMatchObject(after)
    expect(await others()).toEqual(before)
    await expect(client.connection.call(name, args)).rejects.toHaveProperty('reason')
  })

  it('add the metrics that a client lacks to every client of the team, and change no existing ones', async () => {
    const fat = { id: 'fat', name: 'Grasa', unit: '%' }
    const had = [{ id: 'pulse', name: 'Latidos', unit: 'ppm', current: '61' }, { id: 'own', name: 'Salto', unit: 'cm' }]
    const clientId = await absentClient('Nuria', [], { evolution: { metrics: had } })
    const foreignId = await absentClient('Olga', [], {}, stranger)
    for (const each of [metric, { ...fat, date: longAgo }]) await owner.call('newCustomMetricForProfessional', each)

    await expect(collaborator.call('updateCustomMetricForAllClients')).rejects.toMatchObject(refused('Sólo el gerente'))
    await owner.call('updateCustomMetricForAllClients')
    await owner.call('updateCustomMetricForAllClients')
    expect((await db.clients.get(clientId))?.evolution.metrics).toEqual([...had, fat])
    expect((await db.clients.get(foreignId))?.evolution.metrics).toEqual([])
  })

  it('add no metric to a client whose list is full, and the trainer is told', async () => {
    const crowded = await newOwner('Sara', { customMetrics: [metric, { ...metric, id: 'fat' }] })
    const metrics = Array.from({ length: mostMetrics - 1 }, (_, place) => ({ id: `own${place}`, name: 'Salto' }))
    const clientId = await absentClient('Nuria', [], { evolution: { metrics } }, crowded)
    await absentClient('Olga', [], {}, crowded)
    expect(await crowded.call('updateCustomMetricForAllClients')).toEqual({ withoutRoom: 1 })
    expect((await db.clients.get(clientId))?.evolution.metrics).toHaveLength(mostMetrics)
  })

  it('accept no script as a pixel id', async () => {
    await expect(owner.call('insertPixelFb', `1');alert('1`)).rejects.toHaveProperty('reason')
  })

  it('show the address of the marketing account, but never its key', async () => {
    const closings = [await owner.subscribe('account'), await owner.subscribe('professionalProfile', owner.accountId)]
    const shown = () => owner.cache.collection('professionals').get(owner.id)?.personalData.activeCampaign
    const wrong = [
      '', 'http://a.api-us1.com', 'https://127.0.0.1/a.api-us1.com', 'https://a.api-us1.com.evil.example',
      'https://a.api-us1.com@evil.example', 'https://a.api-us1.com:22/', 'https://*.api-us1.com',
      'https://evil.example#.api-us1.com', 'http://127.0.0.1:80',
    ]
    for (const address of wrong) {
      await expect(owner.call('insertActiveCampaign', address, 'clave'), address).rejects.toHaveProperty('reason')
    }
    const saved = owner.call('insertActiveCampaign', 'https://estudio.api-us1.com/', 'clave-secreta')
    await Promise.resolve()
    expect(shown()).toEqual({ URL: 'https://estudio.api-us1.com' })
    await saved
    expect(shown()).toEqual({ URL: 'https://estudio.api-us1.com' })
    expect(JSON.stringify(await read('professionals', owner.id))).not.toContain('clave-secreta')
    const { secretKey } = server.services
    const { activeCampaignKey = '' } = (await db.secrets.get(owner.id)) ?? {}
    expect(activeCampaignKey).not.toContain('clave-secreta')
    expect(secretKey.decrypt(activeCampaignKey)).toBe('clave-secreta')
    await owner.call('deleteActiveCampaign')
    expect(await db.secrets.get(owner.id)).not.toHaveProperty('activeCampaignKey')
    expect((await db.professionals.get(owner.id))?.personalData.activeCampaign).toEqual({})
    closings.forEach((close) => close())
  })
})
