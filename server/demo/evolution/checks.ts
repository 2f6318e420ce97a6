import { bodyWeightId, eachGirth } from '@/both/evolution/metrics'
import type { MeasurementCheck } from '@/collections/evolution'
import type { Instant } from '@/collections/types'
import { midnight } from '../days'
import type { DemoClient } from '../people'

/** The metric that Laura follows in all her clients. */
export const restingPulse = { id: 'pulso', name: 'Frecuencia cardiaca en reposo', unit: 'ppm' }

/** Returns the date of an entry: midnight UTC of the day on which the studio's noon falls. */
export function entryDate(daysFromToday: number): Instant {
  const noon = new Date(Date.parse(midnight(daysFromToday)) + 12 * 3_600_000)
  return `${noon.toISOString().slice(0, 10)}T00:00:00.000Z`
}

/** Returns the checks of a client, one a fortnight and the oldest first. `day` is counted from today. */
export const checksOf = ({ weights = [] }: DemoClient) =>
  weights.map((kilograms, index) => {
    const day = 14 * (index - weights.length)
    return { day, check: measured(kilograms, 72 - index + (index % 3), entryDate(day)) }
  })

/** Returns a check whose girths fit the weight. */
export function measured(kilograms: number, pulse: number, date: Instant): MeasurementCheck {
  const girth = (base: number, perKilogram: number) => String(Number((base + perKilogram * kilograms).toFixed(1)))
  return {
    ...eachGirth(''),
    neck: girth(20, 0.2), shoulders: girth(72, 0.5), chest: girth(55, 0.55), waist: girth(22, 0.8),
    hips: girth(72, 0.36),
    leftBiceps: girth(14, 0.22), rightBiceps: girth(14.4, 0.22),
    leftThigh: girth(34, 0.3), rightThigh: girth(34.3, 0.3), leftCalf: girth(26, 0.14), rightCalf: girth(26, 0.14),
    metrics: { [bodyWeightId]: String(kilograms), [restingPulse.id]: String(pulse) },
    id: `check-${date.slice(0, 10)}`,
    date,
  }
}
