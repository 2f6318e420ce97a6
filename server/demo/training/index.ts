import { storedName } from '@/both/people'
import { coverOf } from '@/both/training/media'
import type { Professional } from '@/collections/professionals'
import type { WorkoutCopy } from '@/collections/workouts'
import { completeCatalogue } from '@/server/training/catalogue'
import { daysFromNow } from '../days'
import { storePictures } from '../files'
import { records, type Studio } from '../records'
import { block, rest, simple, superset } from './items'

/** The studio's own exercises and its workouts, beside the shared catalogue. */
export default records(async (studio) => {
  const { db, laura, diego } = studio
  await completeCatalogue(studio)
  const written = writtenBy(studio, laura, 90)
  const meta = {
    type: 'exercisePhoto', team: laura._id, professionalId: laura._id, createdAt: written.createdAt,
  } as const
  for (const { drawings, ...exercise } of ownExercises) {
    const images = await storePictures(studio, drawings.map((name) => `exercises/${name}.webp`), meta)
    await db.exercises.insert({ ...exercise, url: false, images, ...written })
  }
  const store = (workout: WorkoutCopy, author: Professional, daysAgo: number) =>
    db.workouts.insert({ ...workout, cover: coverOf(workout.exercises), ...writtenBy(studio, author, daysAgo) })
  return {
    legs: await store(legs, laura, 120),
    torso: await store(torso, laura, 118),
    core: await store(core, laura, 95),
    circuit: await store(circuit, diego, 70),
    mobility: await store(mobility, laura, 30),
  }
})

export const writtenBy = ({ laura }: Studio, author: Professional, daysAgo: number) => ({
  owner: author._id, ownerName: storedName(author), team: laura._id, public: false, removed: false,
  createdAt: daysFromNow(-daysAgo), updatedAt: daysFromNow(-daysAgo),
})

const ownExercises = [
  {
    name: 'Multisaltos para corredores',
    tags: ['pierna', 'cardio', 'peso corporal'],
    drawings: ['multisaltos-start', 'multisaltos-end'],
    description: 'Diez saltos cortos con cada pierna. Apoya el antepié y pasa en el suelo el menor tiempo posible.',
  },
  {
    name: 'Respiración diafragmática',
    tags: ['core', 'movilidad'],
    drawings: ['respiracion-end'],
    description: 'Boca arriba y con una mano en el abdomen, toma aire en cuatro segundos y suéltalo en seis.',
  },
]

const legs: WorkoutCopy = {
  name: 'Pierna y glúteo',
  description: 'Fuerza de tren inferior. Sube el peso cuando completes todas las series con buena técnica.',
  exercises: [
    block('Calentamiento'),
    simple('Movilidad de cadera 90/90', 2, '8 por lado', 15),
    block('Parte principal'),
    simple('Sentadilla goblet', 4, '10 reps', 90, 'Baja en tres segundos.'),
    simple('Hip thrust', 3, '12 reps', 90, 'Aguanta un segundo arriba.'),
    rest(120),
    superset(3, ['Zancadas caminando', '10 por pierna', 0], ['Elevación de talones', '15 reps', 60]),
    block('Vuelta a la calma'),
    simple('Estiramiento de psoas', 1, '40 s por lado', 0),
  ],
}

const torso: WorkoutCopy = {
  name: 'Empuje y tirón',
  description: 'Deja una o dos repeticiones en reserva.',
  exercises: [
    block('Fuerza'),
    simple('Press de banca', 4, '8 reps, RIR 2', 120),
    simple('Remo con mancuerna', 4, '10 por brazo', 60),
    rest(90),
    block('Accesorios'),
    superset(3, ['Press militar', '10 reps', 0], ['Jalón al pecho', '12 reps', 90]),
    superset(2, ['Curl martillo', '12 reps', 0], ['Extensión de tríceps en polea', '12 reps', 60]),
  ],
}

const core: WorkoutCopy = {
  name: 'Core en casa',
  description: 'Solo necesitas una esterilla.',
  exercises: [
    simple('Plancha', 3, '40 s', 30),
    simple('Dead bug', 3, '10 por lado', 30, 'Suelta el aire al estirar.'),
    superset(3, ['Plancha lateral', '30 s por lado', 0], ['Puente de glúteo', '15 reps', 45]),
  ],
}

const circuit: WorkoutCopy = {
  name: 'Circuito de cuerpo completo',
  description: 'Media hora a buen ritmo.\nSi te falta el aire, alarga el descanso entre rondas.',
  exercises: [
    simple('Jumping jacks', 2, '45 s', 15),
    superset(4, ['Kettlebell swing', '15 reps', 15], ['Flexiones', '10 reps', 15], ['Escaladores', '30 s', 90]),
    rest(180),
    simple('Paseo del granjero', 3, '30 m', 60),
  ],
}

const mobility: WorkoutCopy = {
  name: 'Movilidad para días de descanso',
  description: 'Quince minutos, sin prisa.',
  exercises: [
    simple('Gato-camello', 2, '10 reps', 10),
    simple('Rotación torácica', 2, '8 por lado', 10),
    simple('Estiramiento de isquiotibiales', 2, '30 s por pierna', 10),
    simple('Postura del niño', 1, '60 s', 0),
  ],
}
