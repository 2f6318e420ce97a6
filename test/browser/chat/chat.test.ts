import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { memberPassword } from '../../server/support'
import { listen, mayReload, seeSuccess } from '../gestures'
import { browserTeam, signIn } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, collaborator, newOwner, newCollaborator, newClient, open } =
  await browserTeam({ owner: { clientTags: ['A', 'B', 'C', 'D', 'E', 'F'] } })

const desk = { width: 1280 }
const texts = (page: Page) => () => page.locator('#mesgsSection .whiteSpace').allTextContents()
const field = (page: Page) => page.getByPlaceholder('Escribe aquí...')
const row = (page: Page, name: string) => page.locator('.chat-list').getByRole('button', { name })
const distanceToEnd = (page: Page) => () =>
  page.locator('#mesgsSection').evaluate((list) => Math.round(list.scrollHeight - list.scrollTop - list.clientHeight))

async function write(page: Page, text: string): Promise<void> {
  await field(page).fill(text)
  await field(page).press('Enter')
}

/** Returns functions that cut and restore the connection of the page, from its next load on. */
async function lineOf(page: Page) {
  let isCut = false
  let close = async () => {}
  await page.routeWebSocket(/socket/, (line) => {
    if (isCut) return line.close()
    line.connectToServer()
    close = () => line.close()
  })
  return {
    cut() {
      isCut = true
      return close()
    },
    mend: () => void (isCut = false),
  }
}

it('A trainer on her computer and a client on her phone write to each other', async () => {
  const client = await newClient('Ana', [owner])
  for (let count = 0; count < 20; count++) await client.call('addMessage', `Serie ${count}`, owner.id)
  const trainer = await open(owner, `/clientes/${client.id}/informacion`, { ...desk, expected: /demasiado largo/ })
  await trainer.getByRole('link', { name: 'Chat Mensajes sin leer' }).waitFor()
  await trainer.getByRole('button', { name: 'Chat' }).click()
  await trainer.getByText('Mensajes sin leer').waitFor({ state: 'detached' })

  const markup = '<b>Hola</b>\nhttps://a.es/?b=1&c=2.'
  await write(trainer, markup)
  await write(trainer, 'Errata')
  await trainer.locator('.message', { hasText: 'Errata' }).getByRole('button', { name: 'Eliminar mensaje' }).click()
  await trainer.getByRole('button', { name: 'Eliminar', exact: true }).click()
  await seeSuccess(trainer, 'Mensaje eliminado')

  const phone = await open(client, '/chat')
  await expect.poll(async () => (await texts(phone)()).at(-1)).toBe(markup)
  expect(await phone.locator('.message a').getAttribute('href')).toBe('https://a.es/?b=1&c=2')
  await expect.poll(distanceToEnd(phone)).toBe(0)
  // Screen readers name the writer of each message, whom others recognise by the side of the screen.
  expect(await phone.getByRole('log').innerText()).toMatch(/Tú:\s+Serie 19[^]+Laura Gil:\s+<b>Hola/)
  await trainer.getByText('| Leído').waitFor()
  expect(await flawsOf(phone)).toEqual([])

  // Somebody who reads older messages is not scrolled away from them.
  await phone.locator('#mesgsSection').evaluate((list) => list.scrollTo(0, 0))
  await phone.getByRole('button', { name: 'Ir al último mensaje' }).waitFor()
  await trainer.reload()
  await write(trainer, 'Otra cosa')
  await phone.getByRole('button', { name: 'Ir a los mensajes nuevos' }).click()
  await expect.poll(distanceToEnd(phone)).toBe(0)

  // After a reload, screen readers read neither that the page is connecting nor the old messages, but the new ones.
  const heard = await listen(phone)
  await phone.clock.install()
  await phone.clock.pauseAt(Date.now() + 60_000)
  await phone.reload()
  await expect.poll(async () => (await texts(phone)()).at(-1)).toBe('Otra cosa')
  await phone.clock.resume()
  await phone.locator('[role=log][aria-live=polite]').waitFor()
  expect(await heard()).toEqual([])
  await write(trainer, 'Y otra')
  await expect.poll(async () => String(await heard())).toContain('Y otra')

  // A half-written message is restored after a reload, until it is sent.
  await field(phone).fill('A medias')
  await phone.reload()
  await expect.poll(() => field(phone).inputValue()).toBe('A medias')
  const otherTab = await phone.context().newPage()
  await otherTab.goto('/dashboard-cliente')
  const toChat = otherTab.getByRole('link', { name: 'Chat' })
  await toChat.waitFor()
  await field(phone).press('Enter')
  await expect.poll(async () => (await texts(trainer)()).at(-1)).toBe('A medias')
  await toChat.click()
  await field(otherTab).waitFor()
  expect(await field(otherTab).inputValue()).toBe('')
  await phone.reload()
  await expect.poll(async () => (await texts(phone)()).at(-1)).toBe('A medias')
  expect(await field(phone).inputValue()).toBe('')

  // The phone's keyboard opens.
  await phone.setViewportSize({ width: 390, height: 480 })
  await expect.poll(async () => (await field(phone).boundingBox())?.y).toBeLessThan(480 - 44)
  await expect.poll(distanceToEnd(phone)).toBe(0)

  await write(trainer, 'a'.repeat(10_001))
  await trainer.getByText('El mensaje es demasiado largo').waitFor()
  expect(await field(trainer).inputValue()).toHaveLength(10_001)

  await phone.getByRole('button', { name: 'Volver a los chats' }).click()
  await row(phone, 'A medias').waitFor()

  // A conversation that was marked as unread stays so after a reload, until it is opened again.
  await trainer.getByRole('button', { name: 'marcar como no leído' }).click()
  await row(trainer, 'Sin leer').waitFor()
  await trainer.reload()
  await trainer.getByText('Selecciona un chat').waitFor()
  await row(trainer, 'Sin leer').click()
  await row(trainer, 'Sin leer').waitFor({ state: 'detached' })
})

it('A phone held sideways shows more than one conversation', async () => {
  const trainer = await newOwner('Inés')
  for (const name of ['Eva', 'Noa']) {
    const client = await newClient(name, [trainer], {}, trainer)
    await client.call('addMessage', 'Hola', trainer.id)
  }
  const page = await open(trainer, '/chat', { width: 844, height: 390 })
  const second = (await row(page, 'Eva Gil').boundingBox())!
  const below = (await page.locator('#MsgToAllClients').boundingBox())!
  expect(second.y + second.height).toBeLessThan(below.y)

  // A text that was typed for one client does not appear in the conversation with the next.
  await page.setViewportSize({ width: 1280, height: 800 })
  for (const name of ['Eva Gil', 'Noa Gil']) {
    await row(page, name).click()
    await page.locator('.chat-pane').getByText(name).first().waitFor()
    expect(await field(page).inputValue()).toBe('')
    await field(page).fill(`Para ${name}`)
  }
})

it('Messages that a collaborator writes offline are stored, and sent once and in order', async () => {
  const page = await open(collaborator, '/login')
  const line = await lineOf(page)
  await page.goto('/chat')
  await page.getByRole('tab', { name: 'Equipo' }).click()
  await row(page, 'Laura Gil').click()
  await page.getByText('Chat vacío, inicia la conversación aquí abajo').waitFor()

  await line.cut()
  const written = ['Uno', 'Dos', 'Tres']
  for (const text of written) await write(page, text)
  await expect.poll(texts(page)).toEqual(written)
  expect(await page.getByLabel('Enviando').count()).toBe(3)
  // The messages are on the device, so a reload needs no question.
  expect(await mayReload(page)).toBe(true)

  // Their order does not change while the server accepts one after the other.
  const orders = await page.locator('#mesgsSection').evaluateHandle((list) => {
    const seen = new Set<string>()
    const look = () => seen.add([...list.querySelectorAll('.whiteSpace')].map((text) => text.textContent).join())
    new MutationObserver(look).observe(list, { childList: true, subtree: true })
    return seen
  })
  line.mend()
  await expect.poll(() => page.getByLabel('Enviando').count()).toBe(0)
  expect(await orders.evaluate((seen) => [...seen])).toEqual([written.join()])
  const stored = await db.messages.sorted({ 'from._id': collaborator.id }, 'createdAt', 10)
  expect(stored.map(({ content }) => content)).toEqual(written)

  // After a reload, the partner's id is enough to restore the conversation and its tab.
  await page.reload()
  await expect.poll(texts(page)).toEqual(written)
  await page.getByRole('button', { name: 'Volver a los chats' }).click()
  await row(page, 'Tres').waitFor()
})

it('Offline no message is marked as read, and a refused one is not shown to the next user', async () => {
  const [ana, bea] = [await newClient('Ana', [owner, collaborator]), await newClient('Bea', [owner, collaborator])]
  await owner.call('addMessage', 'Para Bea', bea.id, 'clients')
  await owner.call('addMessage', 'Para Ana', ana.id, 'clients')
  const page = await open(ana, '/login', { ...desk, expected: /permiso/ })
  const line = await lineOf(page)
  await page.goto('/chat')
  await row(page, 'Para Ana').waitFor()
  await row(page, 'Sin mensajes').waitFor()

  await line.cut()
  await row(page, 'Para Ana').click()
  await row(page, 'Sin mensajes').click()
  await write(page, 'Hola')
  await page.getByLabel('Enviando').waitFor()
  line.mend()
  await page.getByLabel('Enviando').waitFor({ state: 'detached' })
  expect(await db.messages.find({ 'to._id': ana.id })).toMatchObject([{ seen: false }])

  await line.cut()
  await row(page, 'Para Ana').click()
  await write(page, 'Algo muy mío')
  await page.getByLabel('Enviando').waitFor()
  await db.accounts.remove(ana.accountId)
  line.mend()
  await signIn(page, bea.email, memberPassword)
  await page.locator('a[href="/chat"]:visible').click()
  await row(page, 'Para Bea').click()
  await expect.poll(texts(page)).toEqual(['Para Bea'])
  expect(await field(page).inputValue()).toBe('')
})

it('The messages of a removed collaborator can still be read, but not answered', async () => {
  const member = await newCollaborator('Leo')
  await member.call('addMessage', 'Hasta pronto', owner.id, 'team')
  const page = await open(owner, '/chat', desk)
  await page.getByRole('tab', { name: 'Colaboradores' }).click()
  await row(page, 'Hasta pronto').click()
  const answering = page.locator('.chat-pane').locator('textarea, [aria-label="Grabar mensaje de voz"]')
  await answering.first().waitFor()

  await owner.call('deleteCollaborator', member.id)
  await page.getByText('solo se puede leer').waitFor()
  await page.getByRole('log').getByText('Hasta pronto').waitFor()
  expect(await answering.count()).toBe(0)
})

it('A trainer records a voice note, the microphone is released afterwards, and the client plays the note', async () => {
  const trainer = await newOwner('Sara')
  const client = await newClient('Bea', [trainer], {}, trainer)
  await client.call('addMessage', 'Hola', trainer.id)
  const page = await open(trainer, '/chat', { ...desk, expected: /413|Payload/ })
  const tracks = await page.evaluateHandle(() => {
    const given: MediaStreamTrack[] = []
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await ask(wanted)
      given.push(...stream.getTracks())
      return stream
    }
    return given
  })
  const microphones = () => tracks.evaluate((all) => all.map(({ readyState }) => readyState))
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await row(page, 'Bea Gil').click()

  await press('Grabar mensaje de voz')
  await press('Grabar')
  await page.getByRole('timer').waitFor()
  expect(await microphones()).toEqual(['live'])
  await press('Cerrar')
  await expect.poll(microphones).toEqual(['ended'])

  await press('Grabar mensaje de voz')
  await press('Grabar')
  await page.getByRole('timer').getByText('00:01').waitFor()
  // A phone mutes the microphone in this way for a call.
  await tracks.evaluate((all) => all.at(-1)!.dispatchEvent(new Event('mute')))
  await page.getByRole('button', { name: 'ENVIAR', exact: true }).waitFor()
  expect(await microphones()).toEqual(['ended', 'ended'])

  await press('Grabar')
  await page.getByRole('timer').getByText('00:02').waitFor()
  await press('Pausar')
  const recorded = await page.getByRole('timer').innerText()
  await page.waitForTimeout(1100)
  await press('Finalizar')
  expect(await microphones()).toEqual(['ended', 'ended', 'ended'])
  expect(await mayReload(page)).toBe(false)
  expect(await flawsOf(page)).toEqual([])

  // After a refusal the recording is still there.
  await page.route('**/files/uploads/*', (upload) => upload.fulfill({ status: 413 }), { times: 1 })
  await press('ENVIAR')
  await page.getByText('Error durante la subida: ').waitFor()
  await press('OK')
  await press('ENVIAR')
  await row(page, '🎤 Mensaje de voz').waitFor()

  const phone = await open(client, '/chat')
  const player = phone.getByRole('group', { name: `Mensaje de voz, ${recorded}` })
  const position = player.getByRole('slider', { name: 'Posición' })
  // The file is not loaded before it is played.
  await player.waitFor()
  await phone.waitForTimeout(500)
  expect(await player.locator('audio').evaluate((audio: HTMLAudioElement) => audio.readyState)).toBe(0)
  await player.getByRole('button', { name: 'Reproducir' }).click()
  await expect.poll(() => position.inputValue().then(Number)).toBeGreaterThan(0)
  await player.getByRole('button', { name: 'Pausar' }).click()
  await position.press('Home')
  expect(await position.getAttribute('aria-valuetext')).toBe(`00:00 de ${recorded}`)
  const sound = await player.locator('audio').evaluate(async (audio: HTMLAudioElement) => {
    const decoded = await new AudioContext().decodeAudioData(await (await fetch(audio.src)).arrayBuffer())
    const isHeard = decoded.getChannelData(0).some((sample) => sample > 0.02)
    return { channels: decoded.numberOfChannels, length: `00:0${Math.floor(audio.duration)}`, isHeard }
  })
  expect(sound).toEqual({ channels: 1, length: recorded, isHeard: true })
})

it('A voice note whose send button is pressed twice offline is sent once', async () => {
  const client = await newClient('Sol', [owner])
  await client.call('addMessage', 'Hola', owner.id)
  const page = await open(owner, '/clientes', desk)
  const line = await lineOf(page)
  await page.goto('/chat')
  await row(page, 'Sol Gil').click()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Grabar mensaje de voz')
  await press('Grabar')
  await page.getByRole('timer').getByText('00:01').waitFor()
  await press('Finalizar')
  await line.cut()
  await page.getByText('Sin conexión').waitFor()
  await press('ENVIAR')
  await press('ENVIAR')
  line.mend()
  await page.locator('#sendVoiceNote').waitFor({ state: 'detached' })
  await write(page, 'Hasta mañana')
  const sent = async () => (await db.messages.find({ 'to._id': client.id })).map(({ type }) => type ?? 'text')
  await expect.poll(sent).toContain('text')
  expect((await sent()).toSorted()).toEqual(['audio', 'text'])
})

it('A trainer sends one message to all clients with the chosen tags', async () => {
  const both = await newClient('Eva', [], { tags: ['A', 'B'] })
  await newClient('Noa', [], { tags: ['A'] })
  await newClient('Paz', [], { tags: ['A', 'B'], subscriptionData: { archived: true } })
  const page = await open(owner, '/chat')
  const send = () => page.getByRole('button', { name: 'Enviar mensaje', exact: true }).click()
  await page.getByRole('button', { name: 'Enviar mensaje a todos los clientes' }).click()

  await page.locator('#contentMssgToAll').fill('Mañana cerramos')
  await page.getByLabel('A todos los clientes con las etiquetas seleccionadas').check()
  await send()
  await page.getByText('Elige al menos una etiqueta').waitFor()
  // The suggested tags cover neither this message nor, once a tag is chosen, the button.
  expect(await page.getByRole('option').count()).toBe(0)
  await page.getByText('Todas las etiquetas').click()
  expect(await flawsOf(page)).toEqual([])

  for (const tag of ['A', 'B']) {
    await page.locator('#selectFindTagsClients').click()
    await page.getByRole('option', { name: tag, exact: true }).click()
    expect(await page.getByRole('option').count()).toBe(0)
  }
  await page.getByText('Llegará a 1 cliente').waitFor()
  await send()
  await seeSuccess(page, 'Mensaje enviado a 1 cliente')
  expect(await db.messages.find({ content: 'Mañana cerramos' })).toMatchObject([{ to: { _id: both.id } }])
})
