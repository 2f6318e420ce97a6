import { z } from 'zod'
import { eachGirth, mostMetrics } from '@/both/evolution/metrics'
import { mutations } from '@/both/evolution/mutations'
import type { EvolutionEntry, MeasurementCheck } from '@/collections/evolution'
import { timeZone } from '@/server/agenda/shared/zones'
import { id, instant, map, optional, shapeOf } from '@/server/platform/arguments'
import { memberMutation } from '@/server/platform/mutations'
import { figure } from './figure'

/** Checks and photo sets, which trainers and clients enter alike. */

const bodyStats = shapeOf<Omit<MeasurementCheck, keyof EvolutionEntry>>()({
  // A page of the previous version does not send a girth that is new.
  ...eachGirth(figure.default('')),
  metrics: map(id, figure, mostMetrics),
})
const event = optional(z.union([id, z.literal(false)]))

export const entryMethods = {
  newBodyStats: memberMutation([id, event, bodyStats, optional(instant), optional(timeZone)], mutations.newBodyStats),
  newPhotosForClient: memberMutation(
    [id, optional(id), optional(id), optional(id), event, optional(instant)],
    mutations.newPhotosForClient,
  ),
  removeCheckForClient: memberMutation(
    [id, instant, optional(timeZone), optional(id)], mutations.removeCheckForClient,
  ),
  removePhotosForClient: memberMutation([id, instant, optional(id)], mutations.removePhotosForClient),
}
