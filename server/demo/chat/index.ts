import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import type { ServerStore } from '@/server/platform/database/store'
import { clientNamed, records } from '../records'

export default records((studio) => greet(studio.db, studio.laura, clientNamed(studio, 'Marta')))

async function greet(db: ServerStore, trainer: Professional, trainee: Client): Promise<void> {
  const lines: [from: string, to: string, content: string][] = [
    [trainer._id, trainee._id, '¡Hola, Marta! ¿Qué tal las piernas después del lunes?'],
    [trainee._id, trainer._id, 'Con agujetas, pero contenta. ¡Mañana salgo a correr!'],
  ]
  const at = (index: number) => new Date(Date.now() - (lines.length - index) * 600_000).toISOString()
  await Promise.all(lines.map(([from, to, content], index) =>
    db.messages.insert({ content, from: { _id: from }, to: { _id: to }, createdAt: at(index), seen: index === 0 })))
  await db.conversations.insert({
    clientId: trainee._id, clientName: 'Marta Ruiz', clientRead: true,
    professionalId: trainer._id, professionalName: 'Laura Vidal', professionalRead: false,
    lastMessageText: lines.at(-1)![2], lastMessageDate: at(lines.length - 1), updatedAt: at(lines.length - 1),
    active: true,
  })
}
