import type { VideoSession } from '@/collections/sessions'
import { records } from '../records'
import { writtenBy } from '../training'

type Class = [name: string, video: string, tags: string[], description: string, visibility?: VideoSession['visibility']]

/** The ids of the videos are made up, like the studio. */
const classes: Class[] = [
  ['Movilidad al despertar', 'vidal-movi1', ['Movilidad', '15 min'],
    'Quince minutos para empezar el día sin rigidez.\nSolo necesitas una esterilla.'],
  ['Fuerza en casa sin material', 'vidal-fuer1', ['Fuerza', '30 min'],
    'Tres vueltas a un circuito de cuerpo entero. Descansa un minuto entre vueltas.'],
  ['Core para una espalda sana', 'vidal-core1', ['Core', '15 min'],
    'Planchas y control lumbar. Si notas dolor, para y escríbenos.'],
  ['HIIT de bajo impacto', 'vidal-hiit1', ['Cardio', '30 min'], 'Sube pulsaciones sin saltos. Ten agua a mano.'],
  ['Estiramientos después de correr', 'vidal-esti1', ['Movilidad', '15 min'],
    'Gemelos, isquios y cadera, todavía en caliente.', ['Running']],
  ['Técnica de press banca', 'vidal-pres1', ['Fuerza'], 'Agarre, apoyo y recorrido de la barra.', ['Hipertrofia']],
]

/** Recorded classes: most for all clients, some for those with a tag. */
export default records(async (studio) => {
  for (const [index, [name, video, tags, description, visibility = -1]] of classes.entries()) {
    await studio.db.videoSessions.insert({
      name, url: `https://www.youtube.com/watch?v=${video}`, tags, description, visibility,
      ...writtenBy(studio, index % 2 ? studio.diego : studio.laura, 60 - 7 * index),
    })
  }
})
