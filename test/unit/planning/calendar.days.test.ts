import { describe, expect, it } from 'vitest'
import {
  generateEventElement, generateEventElementBySession, generateEventElementBySession_mobile, getArrayDatesRepetition,
} from '@/client/korvanaViews/common/calendar/calendar'
import { abbreviateTitle, hyphenated } from '@/client/korvanaViews/common/calendar/hyphens'

describe('Weekly repetition', () => {
  const [SUNDAY, MONDAY, FRIDAY, SATURDAY] = [0, 1, 5, 6]
  const marked = (...days: number[]) => {
    const list: boolean[] = []
    for (const day of days) list[day] = true
    return list
  }
  const at = (hour: number, minute: number, dates: string) => dates.split(' ').map((date) => {
    const [day, month] = date.split('/').map(Number)
    return new Date(2021, month! - 1, day, hour, minute).toISOString()
  })

  // In March 2021 summer time began on the 14th in New York and on the 28th in Madrid, both at 2:00.
  it.each([
    { name: 'the start alone by default', every: 1, weeks: 1, days: marked(FRIDAY), dates: '5/3' },
    { name: 'no day marked', every: 1, weeks: 4, days: [], dates: '5/3' },
    { name: 'no list', every: 1, weeks: 4, days: undefined, dates: '5/3' },
    { name: 'by weekday', every: '1', weeks: '2', days: marked(MONDAY, FRIDAY), dates: '5/3 8/3 15/3 12/3' },
    { name: 'every two weeks', every: 2, weeks: 3, days: marked(FRIDAY), dates: '5/3 19/3 2/4' },
    { name: 'a start on another day', every: 1, weeks: 2, days: marked(SATURDAY), dates: '5/3 6/3 13/3' },
    { name: 'a start on Sunday', every: 1, weeks: 2, days: marked(SATURDAY), dates: '7/3 13/3 20/3' },
    { name: 'a skipped hour', every: 1, weeks: 5, days: marked(SUNDAY), hour: 2, dates: '7/3 14/3 21/3 28/3 4/4' },
    { name: 'emptied fields', every: '', weeks: '', days: marked(FRIDAY, SATURDAY), dates: '5/3 6/3' },
    { name: 'every 0 weeks', every: 0, weeks: 2, days: marked(FRIDAY), dates: '5/3' },
  ])('has the right dates: $name', ({ every, weeks, days, hour = 18, dates }) => {
    const expected = at(hour, 30, dates)
    expect(getArrayDatesRepetition(every, weeks, days, expected[0])).toEqual(expected)
  })
})

describe('An event in a client\'s calendar', () => {
  const at = (hour: number) => new Date(2021, 2, 5, hour).toISOString()
  const event = { _id: 'e1', title: 'Piernas', date: at(0) }

  it.each([-9, -1, 1, 7])('is on its day even if it was dated at a midnight %i hours away', (hours) => {
    expect(generateEventElement({ ...event, type: 'cardio', date: at(hours) })?.start).toEqual(new Date(2021, 2, 5))
  })

  it('begins at the local midnight of its day', () => {
    expect(generateEventElement({ ...event, type: 'workout', completed: true })).toEqual({
      title: 'Piernas', start: new Date(2021, 2, 5), allDay: true, eventoID: 'e1', order: 'b', report: false,
      backgroundColor: 'orange', borderColor: 'orange', textColor: '#FFF !important',
      icon: 'fas fa-circle mx-1 gr-color-compliance',
    })
  })

  it.each([
    [{ type: 'bodyPhoto', completed: true }, { order: 'f', icon: 'fas fa-circle mx-1 gr-color-compliance' }],
    [{ type: 'cardio', title: '' }, { title: 'Cardio' }],
    [{ type: 'cardio' }, { order: 'a', icon: 'fas fa-circle mx-1 color-future' }],
    [
      { type: 'liveSession', payload: { sessionType: 'face2face' } },
      { order: 'g', icon: 'fas fa-map-marker-alt mx-1 calEventWhite' },
    ],
    // Booked far in the east, where this evening's session begins on the next day.
    [
      { type: 'liveSession', date: at(14), payload: { date: at(21) } },
      { start: new Date(2021, 2, 5) },
    ],
    [{ type: 'liveSession', completed: true }, { icon: 'fas fa-video mx-1 gr-color-compliance' }],
    [{ type: 'workout', commented: false }, { report: false }],
    [{ type: 'workout', commented: true }, { report: 'fas fa-comment-dots mr-1 color-black' }],
  ])('with %j is shown with %j', (fields, expected) => {
    expect(generateEventElement({ ...event, ...fields })).toMatchObject(expected)
  })

  it('is left out if its type is unknown', () => {
    expect(generateEventElement({ ...event, type: 'constructor' })).toBeUndefined()
  })
})

describe('An event in the trainer\'s agenda', () => {
  const start = new Date(2021, 2, 5, 23, 30)
  const record = { _id: 'r1', title: 'Reunión', date: start.toISOString(), duration: 45 }
  const timed = { start, end: new Date(2021, 2, 6, 0, 15), allDay: false, title: 'Reunión', eventoID: 'r1' }

  it('lasts as long as its record', () => {
    expect(generateEventElementBySession({ ...record, sessionType: 'face2face' }, 'liveSession'))
      .toMatchObject({ ...timed, eventoType: 'liveSession', icon: 'fas fa-map-marker-alt mx-1 liveSessionColor' })
    expect(generateEventElementBySession(record, 'calEventProf'))
      .toMatchObject({ ...timed, eventoType: 'calEventProf', icon: 'fas fa-circle mx-1 calEventProfColor' })
  })

  it('takes the whole day for a duration of -1, without icon or end', () => {
    const allDay = { ...record, duration: -1 }
    const element = {
      title: 'Reunión', start, allDay: true, eventoID: 'r1', eventoType: 'calEventProf',
      backgroundColor: '#ad1456', borderColor: '#ad1456', textColor: '#FFF !important',
    }
    expect(generateEventElementBySession(allDay, 'calEventProf')).toEqual(element)
    expect(generateEventElementBySession_mobile(allDay, 'calEventProf')).toEqual({ ...element, title: '' })
  })

  it('is a plain dot on phones', () => {
    expect(generateEventElementBySession_mobile({ ...record, sessionType: 'face2face' }, 'liveSession'))
      .toMatchObject({ ...timed, title: '', icon: 'fas fa-circle mx-1 liveSessionColor' })
  })
})

it('Long words are hyphenated between syllables, and short ones not at all', () => {
  const parted = (text: string) => hyphenated(text).replaceAll('\u00AD', '-')
  expect(parted('Métricas personales')).toBe('Métricas per-so-nales')
  expect(parted('ENTRENAMIENTO de desarrollo')).toBe('ENTRE-NA-MIENTO de desa-rrollo')
})

it.each([
  ['Entrenamiento personal', 'Entren. personal'],
  ['Rehabilitación', 'Rehab.'],
  ['Circuito de cuerpo completo', 'Circuito cuerpo completo'],
  ['Pierna y glúteo', 'Pierna y\u00A0glúteo'],
])('The title "%s" is shortened to "%s" for a day on a phone', (title, short) => {
  expect(abbreviateTitle(title)).toBe(short)
})
