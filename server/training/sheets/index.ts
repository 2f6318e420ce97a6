import { z } from 'zod'
import { Refusal } from '@/both/platform/caller'
import { clientOf } from '@/both/rights'
import { id, optional, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { KeyedLock } from '@/server/platform/keyedLock'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { asText, cleaned, framed, withPictures } from './markup'
import { picturesForMail } from './pictures'

/** Limits each sender to one sheet at a time, because megabytes of pictures are in memory for it. */
const turns = new KeyedLock()

export const sheetMethods = {
  /** Mails a client the sheet of a workout or a nutrition plan. Names and addresses come from the database. */
  sendPrint: method(
    'member',
    [id, optional(id), text(1_000_000), text(500), optional(z.enum(['workout', 'nutriPlan']))],
    async (context, clientId, trainerId, markup, name, kind = 'workout') => {
      const { db, caller, mail } = context
      const { personalData, subscriptionData } = await clientOf(db, caller, clientId)
      const trainers = [caller.teamId, ...(caller.kind === 'trainer' ? [caller.trainerId] : caller.trainerIds)]
      if (trainerId && !trainers.includes(trainerId)) throw new Refusal('Este entrenador no es de tu equipo.')
      if (caller.kind === 'client') {
        if (kind === 'nutriPlan' && subscriptionData.archived) throw new Refusal('Tu suscripción ha caducado.')
        const team = await db.professionals.get(caller.teamId, ['preferences.print'])
        if (!team?.preferences?.print?.[kind]) throw new Refusal('Tu entrenador no permite imprimir este plan.')
      }

      const clean = cleaned(markup)
      const subject = name.replace(/\s+/g, ' ').trim() || 'Tu plan'
      const { name: sender } = await brandOfTeam(context, caller.teamId)
      await turns.run([caller.accountId], async () => {
        const { sources, attachments } = await picturesForMail(context, clientId, new Set(clean.pictures))
        const sheet = withPictures(clean, sources)
        if (!asText(sheet)) throw new Refusal('No hay nada que enviar.')
        const letter = { sender, subject, text: asText(sheet), html: framed(sheet), attachments }
        // The lock opens a transaction, so that the commit stores that this call has begun. If it is repeated, the
        // repetition waits for it.
        await context.lock('sheet')
        await context.commit()
        await mail.send({ to: personalData.email, ...letter })
      })
    },
    { unordered: true, long: true },
  ),
}
