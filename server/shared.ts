import { z } from 'zod'
import { bodies } from '@/both'
import type { Body } from '@/both/body'
import type { Trainee, Trainer } from '@/both/caller'
import { upsert } from '@/both/store'
import { count, flag, id, instant, optional, text } from './access/arguments'
import { program, videoSession, workout } from './access/library'
import { method } from './declare'
import { runBody } from './operations'
import { sendReceipt } from './operations/receipt'

/** The methods whose bodies also run at once on the page. */

interface Callers {
  trainer: Trainer
  /** A trainer or a client. */
  member: Trainer | Trainee
}
type Output<A extends readonly z.ZodType[]> = { [I in keyof A]: z.output<A[I]> }

const shared =
  <W extends keyof Callers>(who: W) =>
  <const A extends readonly z.ZodType[], R>(
    args: A,
    body: (body: Body<Callers[W]>, ...args: Output<A>) => Promise<R>,
    options?: { unordered?: boolean },
  ) =>
    method(who, args, (context, ...given) => runBody(context, body, ...given), options)

const forTrainers = shared('trainer')
const forMembers = shared('member')

const measurement = text(50)
const bodyStats = z.object({
  chest: measurement, neck: measurement, shoulders: measurement, waist: measurement, hips: measurement,
  leftBiceps: measurement, rightBiceps: measurement, leftForearm: measurement, rightForearm: measurement,
  leftThigh: measurement, rightThigh: measurement, leftCalf: measurement, rightCalf: measurement,
  metrics: z.record(id, measurement),
})
const event = optional(z.union([id, z.literal(false)]))
const voiceNote = z.object({ type: z.literal('audio'), id, duration: z.string().regex(/^\d{2,3}:\d{2}$/) })

const product = z.object({ name: text(500), description: text(), price: text(20), visibleAllClients: text(10) })
const voucher = z.object({
  name: text(500),
  sessions: z.string().regex(/^[1-9]\d{0,3}$/),
  expirationDate: z.union([z.literal(''), z.iso.date()]),
})
const session = z.object({ sessionDate: instant, comment: text(), professionalId: id })
const agendaEntry = z.object({
  title: text(500),
  details: text(),
  date: instant,
  duration: z.union([z.literal(-1), count]),
  visibilityPublic: flag,
})
const metric = z.object({ id, name: text(200), unit: text(50), date: instant })
const tags = z.array(text(200)).max(200)

export const sharedMethods = {
  addMessage: forMembers(
    [z.union([text(100_000), voiceNote]), id, optional(z.enum(['clients', 'team'])), optional(flag)],
    bodies.addMessage,
    { unordered: true },
  ),

  newBodyStats: forMembers([id, event, bodyStats, optional(instant)], bodies.newBodyStats),
  newPhotosForClient: forMembers(
    [id, optional(id), optional(id), optional(id), event, optional(instant)],
    bodies.newPhotosForClient,
  ),
  removeCheckForClient: forMembers([id, instant], bodies.removeCheckForClient),
  removePhotosForClient: forMembers([id, instant], bodies.removePhotosForClient),

  duplicateWorkout: forTrainers([id], bodies.duplicateWorkout),
  updateWorkout: forTrainers([workout.partial(), id], bodies.updateWorkout),
  removeWorkout: forTrainers([id], bodies.removeWorkout),
  duplicateNutritionPlan: forTrainers([id], bodies.duplicateNutritionPlan),
  addProgramPrivate: forTrainers([program], bodies.addProgramPrivate),
  updateProgram: forTrainers([program.partial(), id], bodies.updateProgram),
  duplicateProgramWorkout: forTrainers([id], bodies.duplicateProgramWorkout),
  removeProgram: forTrainers([id], bodies.removeProgram),
  addVideoSessionPrivate: forTrainers([videoSession], bodies.addVideoSessionPrivate),
  updateVideoSession: forTrainers([videoSession.partial(), id], bodies.updateVideoSession),
  removeVideoSession: forTrainers([id], bodies.removeVideoSession),

  addAddonProduct: forTrainers([product], bodies.addAddonProduct),
  updateAddonProduct: forTrainers([id, product], bodies.updateAddonProduct),
  daleteAddonProduct: forTrainers([id], bodies.daleteAddonProduct),

  offerPrivateAddonToClient: forTrainers([id, id], bodies.offerPrivateAddonToClient),
  removeOfferedAddon: forTrainers([id, id], bodies.removeOfferedAddon),
  clearUnreadPurchases: forTrainers([id], bodies.clearUnreadPurchases),
  addMultiTagsClient: forTrainers([tags, z.array(id).max(10_000)], bodies.addMultiTagsClient),
  addSessionVoucherToClient: forTrainers([id, voucher], bodies.addSessionVoucherToClient),
  updateVoucher: forTrainers([id, id, voucher], bodies.updateVoucher),
  removeSessionVoucherToClient: forTrainers([id, id], bodies.removeSessionVoucherToClient),
  redeemSessionVoucherToClient: method(
    'trainer',
    [id, id, z.union([session, z.literal(false)]), optional(flag)],
    async (context, clientId, voucherId, given, isTold) => {
      await runBody(context, bodies.redeemSessionVoucherToClient, clientId, voucherId, given)
      // The session counts, whatever becomes of its receipt.
      if (given && isTold) {
        sendReceipt(context, clientId, voucherId, given).catch((error: unknown) => console.error('Recibo:', error))
      }
    },
  ),

  createCalEventProf: forTrainers([agendaEntry], bodies.createCalEventProf),
  editCalEventProf: forTrainers([id, agendaEntry], bodies.editCalEventProf),
  deleteCalEventProf: forTrainers([id], bodies.deleteCalEventProf),

  newCustomMetricForProfessional: forTrainers([metric], bodies.newCustomMetricForProfessional),
  deleteCustomMetricForProfessional: forTrainers([id], bodies.deleteCustomMetricForProfessional),
  updateRemovedPlanField: forTrainers([id], bodies.updateRemovedPlanField),
  chatPreferences: forTrainers([z.enum(['yes', 'no'])], bodies.chatPreferences),
  chatWelcomeMsg: forTrainers([text()], bodies.chatWelcomeMsg),
  printConfig: forTrainers([flag, flag], bodies.printConfig),
  notifyConfig: forTrainers([flag], bodies.notifyConfig),
  insertPixelAds: forTrainers([text(50)], bodies.insertPixelAds),
  deletePixelAds: forTrainers([], bodies.deletePixelAds),
  insertPixelFb: forTrainers([text(50)], bodies.insertPixelFb),
  deletePixelFb: forTrainers([], bodies.deletePixelFb),

  insertActiveCampaign: method('trainer', [text(200), text(200).min(1)], async (context, address, key) => {
    const { db, caller, secretKey } = context
    await runBody(context, bodies.insertActiveCampaign, address)
    await upsert(db.secrets, { _id: caller.trainerId, activeCampaignKey: secretKey.encrypt(key) })
  }),
  deleteActiveCampaign: method('trainer', [], async (context) => {
    await runBody(context, bodies.deleteActiveCampaign)
    await context.db.secrets.update(context.caller.trainerId, (secrets) => delete secrets.activeCampaignKey)
  }),
}
