import { clientChat, conversationId, markChat, newMessage, summaryOf, teamChat } from '@/both/chat/records'
import { setRead } from '@/both/chat/sides'
import { durationText } from '@/both/chat/wav'
import type { Conversation, VoiceNote } from '@/collections/chat'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { daysFromNow } from '../days'
import { storeFile } from '../files'
import { clientNamed, records, type Studio } from '../records'
import { hum } from './hum'

/** A message between the trainer and a partner: a text, or the seconds of a voice note. */
type Line = [hoursAgo: number, who: 'trainer' | 'partner', said: string | number, state?: 'unread']

export default records(async (studio) => {
  const { laura, diego } = studio
  const client = (name: string) => clientNamed(studio, name)

  await talk(studio, laura, client('Marta'), [
    [50, 'trainer', '¡Hola, Marta! Ya tienes la semana en tu agenda:\n· Dos días de fuerza\n· Dos rodajes suaves'],
    [49.5, 'partner', '¡Genial! ¿Cómo caliento antes de correr?'],
    [49.4, 'trainer', 6],
    [49.3, 'trainer', 'Y aquí lo tienes por escrito: https://vidal.example/calentamiento.'],
    [49, 'partner', 'Perfecto, gracias 🙌'],
    [0.4, 'trainer', '¿Qué tal las piernas después del último entreno?'],
    [0.2, 'partner', 'Con agujetas, pero contenta. ¡Mañana salgo a correr!', 'unread'],
  ])
  await talk(studio, laura, client('Javier'), [
    [27, 'partner', 'Esta semana tengo dos cenas de trabajo. ¿Qué hago con el plan?'],
    [26, 'trainer', 'Disfrútalas: verdura y proteína primero, y al día siguiente como siempre.'],
    [3, 'trainer', 4, 'unread'],
  ])
  await talk(studio, laura, client('Lucía'), [
    [22, 'trainer', '¡Hola! Soy Laura. Escríbeme por aquí siempre que lo necesites.'],
    [21, 'partner', '¡Gracias! Con muchas ganas de empezar.'],
  ])
  await talk(studio, laura, client('Óscar'), [
    [1800, 'partner', 'Me mudo el mes que viene, así que lo dejo por ahora. ¡Gracias por todo!'],
    [1799, 'trainer', 'Mucha suerte, Óscar. Aquí nos tienes cuando quieras volver.'],
  ])
  await talk(studio, diego, client('Javier'), [
    [30, 'trainer', 'Buen trabajo hoy. La próxima vez subimos la sentadilla a 60 kg.'],
    [29, 'partner', '¡Hecho! 💪'],
  ])
  await talk(studio, diego, client('Carmen'), [
    [5, 'partner', 'Diego, ¿podemos empezar media hora más tarde?', 'unread'],
  ])
  await talk(studio, laura, diego, [
    [8, 'trainer', '¿Puedes encargarte de la clase de grupo de la semana que viene?'],
    [7, 'partner', 'Claro, cuenta conmigo.'],
  ])
})

async function talk(studio: Studio, trainer: Professional, partner: Client | Professional, lines: Line[]) {
  const { db } = studio
  const isClient = 'evolution' in partner
  const { pair, partners } = isClient ? clientChat(partner, trainer, trainer) : teamChat(partner, trainer, trainer)
  let conversation: Conversation | undefined

  for (const [hoursAgo, who, said, state] of lines) {
    const [from, to] = who === 'trainer' ? [trainer._id, partner._id] : [partner._id, trainer._id]
    const at = daysFromNow(-hoursAgo / 24)
    const content = typeof said === 'string' ? said : await voiceNote(studio, said, { from, to, createdAt: at })
    const message = await db.messages.insert({ ...newMessage(content, from, to, at), seen: !state })

    conversation = { _id: conversationId(pair), ...partners, ...summaryOf(message) }
    setRead(conversation, from, true)
    setRead(conversation, to, message.seen)
    if (!message.seen) await (isClient && to === partner._id ? db.clients : db.professionals).update(to, markChat)
  }
  if (conversation) await db.conversations.insert(conversation)
}

async function voiceNote(
  studio: Studio,
  seconds: number,
  meta: { from: string; to: string; createdAt: string },
): Promise<VoiceNote> {
  const duration = durationText(seconds)
  const name = `audio-${Date.parse(meta.createdAt)}.wav`
  const id = await storeFile(studio, 'VoiceNotes', name, hum(seconds), { ...meta, duration })
  return { type: 'audio', id, duration }
}
