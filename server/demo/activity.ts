import type { RecentTask } from '@/collections/calEvents'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import type { Services } from '../services'
import { storeFile } from './files'
import { pdf } from './pdf'

/** What the studio shares with its clients, and what they have done lately. */

interface DemoDocument {
  author: 'Laura' | 'Diego'
  name: string
  description: string
  lines: string[]
  /** The clients who may read it: all of them unless named. */
  readers?: string[]
}

const documents: DemoDocument[] = [
  {
    author: 'Laura', name: 'Calentamiento en 5 minutos', description: 'Antes de cada entrenamiento',
    lines: ['Círculos de hombros y cadera: 30 segundos', 'Zancadas con giro: 8 por lado', 'Sentadillas lentas: 10', 'Plancha: 30 segundos'],
  },
  {
    author: 'Laura', name: 'Lista de la compra', description: 'Lo básico para una semana equilibrada',
    lines: ['Verdura y fruta de temporada', 'Huevos, legumbres, pescado y pollo', 'Arroz, avena y pan integral', 'Aceite de oliva y frutos secos'],
  },
  {
    author: 'Laura', name: 'Plan para la media maratón', description: 'Doce semanas, con sus descansos', readers: ['Marta'],
    lines: ['Semanas 1 a 4: tres salidas suaves', 'Semanas 5 a 9: series los jueves', 'Semanas 10 y 11: tirada de 18 km', 'Semana 12: descanso y carrera'],
  },
  {
    author: 'Diego', name: 'Ejercicios para la espalda', description: 'Diez minutos al día, sin material', readers: ['Carmen', 'Javier'],
    lines: ['Gato y camello: 10', 'Dead bug: 8 por lado', 'Puente de glúteo: 12', 'Plancha lateral: 20 segundos por lado'],
  },
  {
    author: 'Diego', name: 'Guía de suplementos', description: 'Qué ayuda de verdad y qué no', readers: [],
    lines: ['Creatina: de 3 a 5 g al día', 'Proteína en polvo: solo si no llegas con la comida', 'Todo lo demás: pregúntanos antes'],
  },
]

const feed: [client: string, daysAgo: number, hour: string, type: RecentTask['type'], text: string][] = [
  ['Carmen', 0, 'now', 'workout', 'Empuje y tirón'],
  ['Marta', 1, '20:12', 'cardio', 'Correr'],
  ['Carmen', 1, '18:45', 'bodyPhoto', ''],
  ['Carmen', 1, '18:40', 'bodyStats', ''],
  ['Andrés', 1, '13:05', 'registerActivity', 'Paseo por la sierra'],
  ['Javier', 2, '21:30', 'workout', 'Pierna y glúteo'],
  ['Marta', 2, '19:02', 'workout', 'Pierna y glúteo'],
  ['Pablo', 2, '17:48', 'workout', 'Pierna y glúteo'],
  ['Elena', 3, '10:15', 'completedForm', 'Hábitos'],
  ['Javier', 4, '19:31', 'liveSession', 'Movilidad en grupo'],
  ['Raúl', 5, '08:20', 'cardio', 'Series de 400 m'],
]

export async function shareAndReport(services: Services, trainers: Professional[], clients: Client[]): Promise<void> {
  const { db } = services
  const clientOf = (name: string) => clients.find(({ personalData }) => personalData.name === name)!

  for (const { author, name, description, lines, readers } of documents) {
    const trainer = trainers.find(({ personalData }) => personalData.name === author)!
    const team = trainer.subscriptionData.teamProfessional ?? trainer._id
    const createdAt = timeOf(30, '09:00')
    const described = { name, description, team, visibleAllClients: !readers, createdAt }
    const docId = await storeFile(services, 'Documents', `${name}.pdf`, pdf(name, lines), described)
    const { _id } = await db.filesForClients.insert({
      ...described, docId, owner: trainer._id, ownerName: `${author} ${trainer.personalData.surname}`,
      public: false, removed: false, updatedAt: createdAt,
    })
    for (const reader of readers ?? []) {
      await db.clients.update(clientOf(reader)._id, (client) => {
        client.documents = [...(client.documents ?? []), _id]
      })
    }
  }

  for (const [name, daysAgo, hour, type, text] of feed) {
    const { _id: clientId, subscriptionData: { professionalId } } = clientOf(name)
    await db.recentTasks.insert({ clientId, professionalId, type, text, date: timeOf(daysAgo, hour) })
  }
}

function timeOf(daysAgo: number, hour: string): string {
  if (hour === 'now') return now()
  const [hours = 0, minutes] = hour.split(':').map(Number)
  const time = new Date()
  time.setDate(time.getDate() - daysAgo)
  time.setHours(hours, minutes, 0, 0)
  return time.toISOString()
}
