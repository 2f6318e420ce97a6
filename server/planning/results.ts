import { z } from 'zod'
import { sessionGone } from '@/both/agenda/booking'
import { mayBeLogged } from '@/both/agenda/held'
import { expectPictures } from '@/both/namedFiles'
import { markActive } from '@/both/people'
import { type KnownWorkout, logCardio, logWorkout } from '@/both/planning/results'
import { Refusal } from '@/both/platform/caller'
import { picturesOf } from '@/both/training/items'
import type { CalEvent, LiveSessionEvent, ResultGeneral } from '@/collections/calEvents'
import { now } from '@/collections/types'
import { changeClient } from '@/server/clients/shared/change'
import { insertRecentTask } from '@/server/clients/shared/recentTasks'
import { id, instant, lastSeen, optional, readFrom, shapeOf } from '@/server/platform/arguments'
import { type Context, method } from '@/server/platform/declare'
import { workoutItems } from '@/server/training/shared/shapes'
import { changeEvent, eventOf, loggable } from './eventOf'
import { expectFigures } from './figures'
import { resultCardio, resultGeneral } from './shapes'
import { reviewCompliance } from './shared/compliance'

/** Results that clients log for their tasks. */

const otherKind = () => new Refusal('Este resultado no corresponde a esta tarea.')

/**
 * Refuses results of a session that was removed or has not begun. A removed task can still be completed, since the
 * client may have been doing it.
 */
function expectHeld({ removed, payload }: LiveSessionEvent): void {
  if (removed) throw new Refusal(sessionGone, 'sessionGone')
  if (!mayBeLogged(payload, now())) throw new Refusal('Podrás guardar tu resultado cuando empiece la sesión.')
}

const knownWorkout = shapeOf<KnownWorkout>()({
  exercises: workoutItems, resultGeneral: readFrom<ResultGeneral>()(resultGeneral), date: optional(instant),
})

export const resultMethods = {
  /** Saves the results of a workout. Without a new photo the stored one stays. `known` is what the page had before. */
  setWorkoutResults: method(
    'client',
    [id, workoutItems, resultGeneral, z.array(id).max(1), optional(knownWorkout)],
    async (context, eventId, exercises, general, photos, known) => {
      expectFigures(Object.values(general.time))
      await expectPictures(context, 'resultWorkoutPhoto', photos)
      const own = { _id: eventId, clientId: context.caller.clientId }
      const planned = await context.db.calEvents.findOne(own, ['type', 'workout.exercises'])
      const kept = planned?.type === 'workout' && picturesOf(planned.workout.exercises)
      await expectPictures(context, 'exercisePhoto', picturesOf(exercises), { kept })
      await complete(context, eventId, (event) => {
        if (event.type !== 'workout') throw otherKind()
        logWorkout(event, context.at, exercises, general, photos, known)
      })
    },
    { long: true },
  ),

  setResults: method('client', [id, resultCardio, lastSeen(resultCardio)], (context, eventId, result, known) =>
    complete(context, eventId, (event) => {
      if (event.type !== 'cardio' && event.type !== 'liveSession') throw otherKind()
      if (event.type === 'liveSession') expectHeld(event)
      expectFigures(Object.values(result.target.time), result.target.distance, result.target.calories)
      logCardio(event, result, known)
    })),
}

/** Completes an event with its result. The trainers are told once, and not when a result is corrected later. */
async function complete(context: Context<'client'>, eventId: string, log: (event: CalEvent) => void): Promise<void> {
  const event = await eventOf(context, eventId, loggable)
  let isNews = false
  await changeEvent(context, eventId, (stored) => {
    isNews = !stored.completed
    log(stored)
    Object.assign(stored, { completed: true, removed: false })
  }, loggable)
  if (!isNews) return
  const client = await changeClient(context, event.clientId, (stored) => markActive(stored, context.at))
  reviewCompliance(context, [client._id])
  await insertRecentTask(context, client, event)
}
