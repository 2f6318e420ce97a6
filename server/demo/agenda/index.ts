import { ownTimeZone } from '@/both/agenda/times'
import type { LiveSession } from '@/collections/sessions'
import { daysFromNow, midnight, timeOf } from '../days'
import { lasting } from '../planning/results'
import { clientNamed, records } from '../records'

type Plan = Pick<LiveSession, 'title' | 'details' | 'duration' | 'sessionType'> & Partial<LiveSession>

const functional: Plan = {
  title: 'Entrenamiento funcional', details: 'Circuito en grupo reducido. Trae toalla y agua.',
  duration: 60, sessionType: 'face2face', public: true, limit: 6,
}
const pilates: Plan = {
  title: 'Pilates online', details: 'Necesitas una esterilla y un cojín.', duration: 45, sessionType: 'online',
  source: 'live', joinURL: 'https://vidal.example/directo/pilates', public: true, limit: '',
}
const workshop: Plan = {
  title: 'Taller de peso muerto', details: 'Técnica paso a paso, solo para tres personas.',
  duration: 90, sessionType: 'face2face', public: true, limit: 3,
}
const running: Plan = {
  title: 'Técnica de carrera', details: 'Quedamos en la entrada del parque.',
  duration: 75, sessionType: 'face2face', tags: ['Running'], limit: 8,
}
const personal: Plan = { title: 'Entrenamiento personal', details: '', duration: 60, sessionType: 'face2face' }
const review: Plan = {
  title: 'Revisión mensual', details: 'Vemos cómo ha ido el mes y preparamos el siguiente.',
  duration: 30, sessionType: 'online', source: 'live', joinURL: 'https://vidal.example/directo/revision',
}

const sessions: [day: number, time: string, plan: Plan, by: 'laura' | 'diego', participants: string[]][] = [
  [-12, '19:00', functional, 'diego', ['Javier', 'Carmen', 'Marta']],
  [-6, '10:00', personal, 'diego', ['Carmen']],
  [-5, '19:00', functional, 'diego', ['Javier', 'Carmen']],
  [-3, '20:00', pilates, 'laura', ['Marta', 'Carmen']],
  [0, '18:00', personal, 'laura', ['Javier']],
  [1, '10:00', personal, 'diego', ['Carmen']],
  [1, '17:30', review, 'laura', ['Marta']],
  [2, '19:00', functional, 'diego', ['Javier', 'Carmen']],
  [3, '18:00', workshop, 'diego', ['Javier', 'Pablo', 'Carmen']],
  [4, '20:00', pilates, 'laura', ['Marta', 'Carmen']],
  [6, '09:30', running, 'laura', []],
  [9, '19:00', functional, 'diego', []],
  [11, '20:00', pilates, 'laura', []],
]

const meeting = { title: 'Reunión de equipo', details: 'Altas de la semana y reparto de clientes.', duration: 45 }
const events: [day: number, time: string, by: 'laura' | 'diego', isPublic: boolean, plan: typeof meeting][] = [
  [-5, '09:00', 'laura', true, meeting],
  [1, '08:30', 'laura', false, { title: 'Preparar los planes del mes', details: '', duration: 60 }],
  [2, '09:00', 'laura', true, meeting],
  [3, '13:00', 'diego', false, { title: 'Fisioterapeuta', details: '', duration: 50 }],
  [5, '09:00', 'laura', true, { title: 'Estudio cerrado', details: 'Cambian el suelo de la sala.', duration: -1 }],
  [9, '09:00', 'laura', true, meeting],
]

/** The trainers' own events, and past and coming live sessions: private, open, for one tag, and full. */
export default records(async (studio) => {
  const { db, laura } = studio
  for (const [day, time, by, visibilityPublic, plan] of events) {
    await db.calEventsProf.insert({
      ...plan, date: timeOf(-day, time), visibilityPublic, owner: studio[by]._id, team: laura._id,
      removed: false, createtAt: daysFromNow(-20), updatedAt: daysFromNow(-20),
    })
  }
  for (const [day, time, plan, by, names] of sessions) {
    const common = { removed: false, createdAt: daysFromNow(-20) }
    const session = await db.liveSessions.insert({
      joinURL: '', public: false, limit: 0, tags: 'public', ...plan, ...common,
      date: timeOf(-day, time), day: midnight(day), timeZone: ownTimeZone(),
      participants: names.map((name) => clientNamed(studio, name)._id), owner: studio[by]._id, team: laura._id,
    })
    const resultCardio = day < 0
      ? { target: { calories: String(plan.duration * 6), time: lasting(plan.duration) }, comments: '', rpe: '7' }
      : undefined
    const { participants, ...payload } = session
    for (const clientId of participants) {
      await db.calEvents.insert({
        clientId, type: 'liveSession', title: session.title, date: session.day, payload,
        completed: day < 0, resultCardio, ...common,
      })
    }
  }
})
