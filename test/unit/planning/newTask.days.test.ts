import dayjs from 'dayjs'
import { expect, it } from 'vitest'
import { startOf } from '@/both/agenda/times'
import { oneCallEach } from '@/client/korvanaViews/common/tasks/oneCallEach'
import { furtherDates, weeklyFrom } from '@/client/korvanaViews/common/tasks/repetition'
import { newSession, outlineOf, type SessionDraft } from '@/client/korvanaViews/common/tasks/session'
import { CallError } from '@/client/platform/connection/serverConnection'

it('A repeated task keeps its local weekday and its hour when summer time begins', () => {
  const repetition = { ...weeklyFrom('2027-03-05'), forWeeks: 3, eachWeeks: 2 }
  expect(repetition.weekDaysToRepeat).toEqual([false, false, false, false, false, true, false])
  const dates = furtherDates(repetition, startOf('2027-03-05', '18:30'))
  expect(dates.map((date) => dayjs(date).format('DD/MM HH:mm'))).toEqual(['19/03 18:30', '02/04 18:30'])
  expect(weeklyFrom('').weekDaysToRepeat).not.toContain(true)
})

it('If some of several tasks cannot be saved, the trainer is told how many were saved', async () => {
  const answerAfter = (wait: number) =>
    (wait ? new Promise((resolve) => setTimeout(resolve, wait)) : Promise.reject(new CallError('Sin permiso.')))
  await expect(oneCallEach([0, 5, 10], answerAfter)).rejects.toThrow('Solo se han guardado 2 de 3. Sin permiso.')
  await expect(oneCallEach([0, 0], answerAfter)).rejects.toThrow(/^Sin permiso.$/)
})

const video = 'https://videos.example/1'
const link = 'https://sala.example/2'

it.each<[Partial<SessionDraft>, source: string | undefined, joinURL: string]>([
  [{ sessionType: 'online', source: 'session', video, link }, 'session', video],
  [{ sessionType: 'online', source: 'session', link }, 'session', ''],
  [{ sessionType: 'online', source: 'live', video, link: ` ${link} ` }, 'live', link],
  [{ sessionType: 'face2face', source: 'session', video, link }, undefined, link],
  [{ sessionType: 'face2face', source: 'live', link: 'sala.exa' }, undefined, ''],
])('A session that was typed as %o has the source %s and the link "%s"', (typed, source, joinURL) => {
  const outline = outlineOf(newSession(typed))
  expect([outline.source, outline.joinURL]).toEqual([source, joinURL])
})
