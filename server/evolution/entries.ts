import { z } from 'zod'
import { bodies } from '@/both/evolution/bodies'
import { id, instant, map, optional, text } from '@/server/platform/arguments'
import { forMembers } from '@/server/platform/bodies'

/** Checks and photo sets, which trainers and clients enter alike. */

const measurement = text(50)
const bodyStats = z.object({
  chest: measurement, neck: measurement, shoulders: measurement, waist: measurement, hips: measurement,
  leftBiceps: measurement, rightBiceps: measurement, leftForearm: measurement, rightForearm: measurement,
  leftThigh: measurement, rightThigh: measurement, leftCalf: measurement, rightCalf: measurement,
  metrics: map(id, measurement, 200),
})
const event = optional(z.union([id, z.literal(false)]))

export const entryMethods = {
  newBodyStats: forMembers([id, event, bodyStats, optional(instant)], bodies.newBodyStats),
  newPhotosForClient: forMembers(
    [id, optional(id), optional(id), optional(id), event, optional(instant)],
    bodies.newPhotosForClient,
  ),
  removeCheckForClient: forMembers([id, instant], bodies.removeCheckForClient),
  removePhotosForClient: forMembers([id, instant], bodies.removePhotosForClient),
}
