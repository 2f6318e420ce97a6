import dayjs from 'dayjs'
import { expect, it } from 'vitest'
import { not } from '@/both/platform/selector'
import { startLine } from '../../line'
import { comeBackAt } from '../gestures'
import { keepsNothing } from '../somebodysOwn'
import { browserTeam, lineFaults, openAs } from '../support'

const { server, db, owner, client, newClient, open } = await browserTeam()

const today = dayjs().startOf('day')
const inDays = (days: number) => today.add(days, 'day')
const offer = (title: string, days: number, limit: number, minutes = 45) =>
  owner.call('createMeeting', 'public', inDays(days).toISOString(), title, '', inDays(days).hour(18).toISOString(),
    minutes, 'Europe/Madrid', [], 'https://example.com/sala', 'online', 'live', true, limit)

it('A client loses a last place, books another session, cancels, books again, logs it and joins', async () => {
  const [pilates, yoga] = [await offer('Pilates', 3, 5), await offer('Yoga', 2, 1, 0)]
  const rival = await newClient('Bea')
  const page = await open(client, '/reserva-sesiones', { expected: /plazas libres|ya no existe/, own: 'booking' })
  const button = (name: string) => page.getByRole('button', { name })
  const listed = () => page.locator('.session-row strong').allTextContents()
  const places = () => db.calEvents.find({ 'clientId': client.id, 'payload._id': pilates, 'removed': not(true) })

  await expect.poll(listed).toEqual(['Yoga', 'Pilates'])
  expect(await page.locator('.session-row .kind').allInnerTexts()).toEqual(['Online', '0h 45min - Online'])
  await page.getByLabel('Selecciona fecha').fill(inDays(3).format('YYYY-MM-DD'))
  await expect.poll(listed).toEqual(['Pilates'])
  await button('Ver todas').click()
  expect(await page.getByLabel('Selecciona fecha').inputValue()).toBe('')

  await button('Yoga').click()
  await button('Reservar').waitFor()
  await rival.call('addNewParticipantLiveSession', yoga, rival.id)
  await button('Reservar').click()
  await page.getByText('Esta sesión no tiene plazas libres').waitFor()
  await button('Volver').click()
  await page.getByText('Completa', { exact: true }).waitFor()

  const remo = await offer('Remo', 4, 5)
  await client.call('addNewParticipantLiveSession', remo, client.id)
  await button('Remo').click()
  await button('Cancelar reserva').click()
  await button('Si, cancelar').waitFor()
  await owner.call('deleteMeeting', remo)
  await button('Si, cancelar').click()
  // The question closes, since its session was deleted.
  await button('Si, cancelar').waitFor({ state: 'hidden' })
  await page.goBack()

  // By keyboard: with large letters the message covers the button, and stays while the pointer is on it.
  await button('Pilates').press('Enter')
  await button('Reservar').dblclick()
  await page.getByText('Reservada', { exact: true }).waitFor()
  expect(await places()).toMatchObject([{ date: inDays(3).toISOString() }])

  await button('Pilates').click()
  await button('Cancelar reserva').click()
  await button('Si, cancelar').click()
  await expect.poll(places).toEqual([])
  await page.waitForURL('**/reserva-sesiones')
  await button('Pilates').click()
  await button('Reservar').click()
  await page.waitForURL('**/reserva-sesiones')

  await button('Pilates').click()
  await page.getByText('Podrás anotar tu resultado cuando empiece la sesión').waitFor()
  expect(await button('Guardar').count()).toBe(0)
  const [place] = await places()
  const date = today.toISOString()
  await owner.call('updateEventToClient', { date, payload: { date } }, place!._id)
  await page.getByRole('radio', { name: '7' }).check()
  await page.getByLabel('Minutos').fill('45')
  await button('Guardar').click()
  await page.waitForURL('**/dashboard-cliente')
  const target = { calories: '', time: { hours: '', minutes: '45', seconds: '' } }
  const resultCardio = { target, comments: '', rpe: '7' }
  expect(await places()).toMatchObject([{ completed: true, resultCardio }])

  // Opened from the agenda, the session can be joined, although the one before was opened for booking.
  await button('Pilates').click()
  const join = page.getByRole('link', { name: 'Unirme a la sesión' })
  await join.waitFor()
  // A browser that stores nothing loses his login with the reload below.
  if (keepsNothing('booking')) return
  // While he was in the meeting, his phone has closed the page.
  await page.reload()
  expect(await join.getAttribute('href')).toBe('https://example.com/sala')
  expect(await page.getByLabel('Minutos').inputValue()).toBe('45')
  expect(await page.getByRole('radio', { name: '7' }).isChecked()).toBe(true)
})

it('A client who has given back a place is not told how to cancel it, or that the video is missing', async () => {
  const stretching = await offer('Estiramientos', 5, 5)
  await db.liveSessions.update(stretching, (session) => void (session.source = 'session'))
  await client.call('addNewParticipantLiveSession', stretching, client.id)
  const page = await open(client, '/')
  const press = (name: string) => page.getByRole('button', { name }).click()
  const wayOut = page.getByText('¿No puedes venir?')
  await press('Estiramientos')
  await wayOut.waitFor()
  await page.getByRole('link', { name: 'Reserva de sesiones' }).click()
  await press('Estiramientos')
  await press('Cancelar reserva')
  await press('Si, cancelar')
  await page.waitForURL('**/reserva-sesiones')
  await press('Volver')
  await page.getByText('Podrás anotar tu resultado cuando tengas plaza').waitFor()
  const mistaken = wayOut.or(page.getByText('Video no encontrado'))
  await expect.poll(() => mistaken.count()).toBe(0)

  // The same if the client has already done the recorded class: the result stays in the agenda.
  await client.call('addNewParticipantLiveSession', stretching, client.id)
  const place = await db.calEvents.findOne({ 'payload._id': stretching, 'removed': not(true) })
  const time = { hours: '', minutes: '45', seconds: '' }
  await client.call('setResults', place!._id, { target: { calories: '', time }, comments: '' })
  await client.call('removeParticipantLiveSession', stretching, client.id)
  await page.goto('/')
  await press('Estiramientos')
  await page.getByText('Tu resultado').waitFor()
  await expect.poll(() => mistaken.count()).toBe(0)
})

it('A client who books a place offline is told that it is not his yet, and later that he was too late', async () => {
  const spinning = await offer('Spinning', 4, 1)
  const [early, late] = [await newClient('Ana'), await newClient('Eva')]
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(late, { address, path: '/reserva-sesiones', expected: lineFaults })
  await page.getByRole('button', { name: 'Spinning' }).click()
  const book = page.getByRole('button', { name: 'Reservar' })
  await book.waitFor()
  line.cut()
  await early.call('addNewParticipantLiveSession', spinning, early.id)
  await book.click()
  // Both the list and the session say that the booking still has to be sent, and he can cancel it.
  await page.getByText('Por enviar', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Spinning' }).click()
  await page.locator('article').getByText('Hasta entonces no tienes plaza').waitFor()
  await page.getByRole('button', { name: 'Cancelar reserva' }).waitFor()
  expect(await book.count()).toBe(0)
  line.mend()
  await page.getByText('No hemos podido guardar tu reserva de Spinning: Esta sesión no tiene plazas libres').waitFor()
})

it('A class that begins while the list is open disappears from the list', async () => {
  await offer('Boxeo', 1, 5)
  const page = await open(client, '/reserva-sesiones')
  const boxing = page.getByRole('button', { name: 'Boxeo' })
  await boxing.waitFor()
  await comeBackAt(page, inDays(1).hour(18).minute(1).toDate())
  await boxing.waitFor({ state: 'detached' })
})
