import { timeOf } from '../days'
import { storeFile } from '../files'
import { clientNamed, records } from '../records'
import { pdf } from './pdf'

/** A document that the studio shares with its clients. */

interface DemoDocument {
  author: 'Laura' | 'Diego'
  name: string
  description: string
  lines: string[]
  /** True for a table of two columns instead of a page to read. */
  isTable?: true
  /** Names of the clients who may read the document. If it is missing, all may. */
  readers?: string[]
}

const documents: DemoDocument[] = [
  {
    author: 'Laura', name: 'Calentamiento en 5 minutos', description: 'Antes de cada entrenamiento',
    lines: [
      'Círculos de hombros y cadera: 30 segundos',
      'Zancadas con giro: 8 por lado',
      'Sentadillas lentas: 10',
      'Plancha: 30 segundos',
    ],
  },
  {
    author: 'Laura', name: 'Lista de la compra', description: 'Lo básico para una semana equilibrada',
    lines: [
      'Verdura y fruta de temporada',
      'Huevos, legumbres, pescado y pollo',
      'Arroz, avena y pan integral',
      'Aceite de oliva y frutos secos',
    ],
  },
  {
    author: 'Laura', name: 'Plan para la media maratón', description: 'Doce semanas, con sus descansos',
    readers: ['Marta'],
    lines: [
      'Semanas 1 a 4: tres salidas suaves',
      'Semanas 5 a 9: series los jueves',
      'Semanas 10 y 11: tirada de 18 km',
      'Semana 12: descanso y carrera',
    ],
  },
  {
    author: 'Diego', name: 'Ejercicios para la espalda', description: 'Diez minutos al día, sin material',
    readers: ['Carmen', 'Javier'],
    lines: [
      'Gato y camello: 10',
      'Dead bug: 8 por lado',
      'Puente de glúteo: 12',
      'Plancha lateral: 20 segundos por lado',
    ],
  },
  {
    author: 'Diego', name: 'Guía de suplementos', description: 'Qué ayuda de verdad y qué no', readers: [],
    isTable: true,
    lines: [
      'Creatina: de 3 a 5 g al día',
      'Proteína en polvo: solo si no llegas con la comida',
      'Todo lo demás: pregúntanos antes',
    ],
  },
]

/** Returns a CSV file. The byte order mark tells spreadsheets that it is UTF-8. */
const table = (lines: string[]) => Buffer.from(`\uFEFF${lines.map((line) => line.replace(': ', ';')).join('\n')}`)

export default records(async (studio) => {
  const { db, laura, diego } = studio
  for (const { author, name, description, lines, isTable, readers } of documents) {
    const trainer = author === 'Laura' ? laura : diego
    const team = trainer.subscriptionData.teamProfessional ?? trainer._id
    const createdAt = timeOf(30, '09:00')
    const described = { name, description, team, visibleAllClients: !readers, createdAt }
    const docId = isTable
      ? await storeFile(studio, 'Documents', `${name}.csv`, table(lines), described, 'text/csv')
      : await storeFile(studio, 'Documents', `${name}.pdf`, pdf(name, lines), described)
    const { _id } = await db.filesForClients.insert({
      ...described, docId, owner: trainer._id, ownerName: `${author} ${trainer.personalData.surname}`,
      public: false, removed: false, updatedAt: createdAt,
    })
    for (const reader of readers ?? []) {
      await db.clients.update(clientNamed(studio, reader)._id, (client) => {
        client.documents = [...(client.documents ?? []), _id]
      })
    }
  }
})
