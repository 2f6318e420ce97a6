import { writeFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { pathOf } from '@/server/platform/files/folder'
import { testMember, testServer } from '../support'
import { refused, testTeam } from '../team'

const { server, owner, client, stranger, insert, absentClient } = await testTeam()
const mayPrint = { print: { workout: true, nutriPlan: false } }
await server.services.db.professionals.update(owner.id, (trainer) => void (trainer.preferences = mayPrint))
const mails = vi.spyOn(server.services.mail, 'send')
afterEach(() => void mails.mockClear())

async function sent(markup: string, subject = 'Pierna') {
  await client.call('sendPrint', client.id, owner.id, markup, subject)
  return mails.mock.calls[0]![0]
}

it('A sheet is mailed to the stored address, with styles, but without scripts, links and other images', async () => {
  const mail = await sent(
    `<h1 style="color: rgb(1, 2, 3); background: url(//mal.example/a); position: fixed" onclick="mal()">Fuerza</h1>
    <script>mal()</script><style>p { mal: 0 }</style><form action="https://mal.example"><button>mal</button></form>
    <table><tr><td colspan="2"><a href="https://mal.example">3 &lt; 4</a></td></tr></table>
    <img src="https://mal.example/b.png"><img src="https://img.youtube.com.mal.example/vi/abcdefghijk/0.jpg">`,
    'Pierna\r\nBcc: otro@example.com',
  )
  expect(mail).toMatchObject({ to: client.email, subject: 'Pierna Bcc: otro@example.com', text: 'Fuerza\n3 < 4' })
  expect(mail.html).toContain('<h1 style="color:rgb(1, 2, 3)">Fuerza</h1>')
  expect(mail.html).toContain('<td colspan="2">3 &lt; 4</td>')
  expect(mail.html).not.toMatch(/\bmal\b|<img/)
})

async function upload(content: string, meta: object): Promise<string> {
  const id = await insert('Images', { name: 'foto.jpg', type: 'image/jpeg', size: content.length, meta })
  await writeFile(pathOf(server.services, id), content, 'latin1')
  return `/files/Images/${id}`
}

it('Uploaded pictures are attached once, without location data, and only if the sender may see them', async () => {
  const own = await upload('sentadilla\xff\xfe\0\x08Madrid', { type: 'exercisePhoto', team: owner.id })
  const foreign = await upload('ajena', { type: 'exercisePhoto', team: stranger.id })
  const neighbours = await upload('privada', { type: 'bodyPhoto', team: owner.id, clientId: await absentClient('Eva') })
  const still = 'https://img.youtube.com/vi/abcdefghijk/mqdefault.jpg'
  const sources = [own, foreign, neighbours, own, '/img/no_video.jpg', still, 'file:///etc/passwd']

  const { html = '', attachments = [] } = await sent(`Hoja${sources.map((src) => `<img src="${src}">`).join('')}`)
  expect(attachments.map(({ content }) => content.toString())).toEqual(['sentadilla'])
  const cid = `cid:${attachments[0]?.cid}`
  expect([...html.matchAll(/src="(.*?)"/g)].map(([, src]) => src))
    .toEqual([cid, cid, `${server.address}/img/no_video.jpg`, still])
})

it('A sheet that a trainer sends contains no body photos, and no pictures of other clients', async () => {
  const [team, neighbour] = [owner.id, await absentClient('Eva')]
  const sources = [
    await upload('cuerpo ajeno', { type: 'bodyPhoto', team, clientId: neighbour }),
    await upload('cuerpo propio', { type: 'bodyPhoto', team, clientId: client.id }),
    await upload('resultado ajeno', { type: 'resultWorkoutPhoto', team, clientId: neighbour }),
    await upload('retrato', { type: 'profilePhoto', team, clientId: client.id }),
  ]
  await owner.call('sendPrint', client.id, null, `Hoja${sources.map((src) => `<img src="${src}">`).join('')}`, 'Pierna')
  expect(mails.mock.calls[0]![0].attachments?.map(({ content }) => content.toString())).toEqual(['retrato'])
})

it('A sheet is refused if it is empty, or if its mail could not be sent', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  mails.mockRejectedValueOnce(new Error('451'))
  await expect(sent('<p>Hoja</p>')).rejects.toMatchObject(refused('El correo no ha salido'))
  await expect(sent('<div></div>')).rejects.toMatchObject(refused('nada que enviar'))
})

const styled = '<td style="padding: 6px 0; vertical-align: top; color: rgb(91, 101, 114)">'
const row = `<tr>${styled}100 g</td>${styled}Arroz &amp; pollo</td></tr>`

it('The longest sheet of a plan can be sent', async () => {
  const { text } = await sent(`<table>${row.repeat(5000)}</table>`)
  expect(text.split('\n')).toEqual(Array(5000).fill('100 g Arroz & pollo'))
})

it.each([
  ['tags within tags', '<div>a'.repeat(60)],
  ['tags within tags that are left out', '<font>a'.repeat(60)],
  ['tags', '<br>'.repeat(50_000)],
  ['signs', '&'.repeat(50_000)],
])('A sheet with endless %s is refused at once', async (_, markup) => {
  await expect(sent(markup)).rejects.toMatchObject(refused('demasiado compleja'))
})

it('Sheets of one sender are prepared one after the other, so that their pictures do not fill the memory', async () => {
  let [ready, most] = [0, 0]
  for (let count = 0; count < 4; count++) {
    mails.mockImplementationOnce(async () => {
      most = Math.max(most, ++ready)
      await pause(20)
      ready--
    })
  }
  await Promise.all(Array.from({ length: 4 }, () => client.call('sendPrint', client.id, owner.id, 'Hoja', 'Pierna')))
  expect([mails.mock.calls.length, most]).toEqual([4, 1])
})

it('A sheet is mailed once, even if the connection is lost while the mail server is slow', async () => {
  const lines = client.sockets().length
  mails.mockImplementationOnce(async () => {
    client.sockets().at(-1)!.terminate()
    await expect.poll(() => client.sockets().length).toBe(lines + 1)
    // Gives the repeated call time to arrive.
    await pause(200)
  })
  await sent('Hoja')
  expect(mails).toHaveBeenCalledTimes(1)
})

it('A client gets only a limited number of sheets by mail', async () => {
  const strict = await testServer({ LIMIT_FACTOR: '1', MAIL_URL: '' })
  const trainer = await testMember(strict, 'professional', 'Laura', { preferences: mayPrint })
  const trainee = await testMember(strict, 'client', 'Marta', { subscriptionData: { professionalId: trainer.id } })
  onTestFinished(async () => {
    for (const page of [trainer, trainee]) page.close()
    await strict.close()
  })
  const send = (page: typeof trainer) => page.call('sendPrint', trainee.id, trainer.id, 'Hoja', 'Pierna')
  for (let count = 0; count < 60; count++) await send(trainee)
  await expect(send(trainer)).rejects.toMatchObject(refused('muchos correos'))
})
