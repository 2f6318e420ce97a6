import { z } from 'zod'
import { bodies } from '@/both/evolution/bodies'
import { mostMetrics } from '@/both/evolution/metrics'
import type { MeasurementCheck } from '@/collections/evolution'
import { id, instant, map, optional, shapeOf } from '@/server/platform/arguments'
import { forMembers } from '@/server/platform/bodies'
import { figure } from './figure'

/** Checks and photo sets, which trainers and clients enter alike. */

const bodyStats = shapeOf<Omit<MeasurementCheck, 'date'>>()({
  chest: figure, neck: figure, shoulders: figure, waist: figure, hips: figure,
  leftBiceps: figure, rightBiceps: figure, leftForearm: figure, rightForearm: figure,
  leftThigh: figure, rightThigh: figure, leftCalf: figure, rightCalf: figure,
  metrics: map(id, figure, mostMetrics),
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
