import { expect, it } from 'vitest'
import { clientStatus } from '@/client/korvanaViews/common/people/clientStatus'

const at = '2026-03-18T17:00:00.000Z'
const earlierToday = '2026-03-18T09:00:00.000Z'
const later = '2026-04-05T12:00:00.000Z'
const ends = { cancel_at_period_end: true }

it.each([
  [{ status: 'active' }, 'Activo', 'Pendiente de inicio → information'],
  [{ status: 'trialing', planActive: true }, 'Activo'],
  [{ status: 'activeGuest' }, 'Invitado'],
  [{ status: 'activeGuest', waitingForOfferedPlan: true }, 'Invitado', 'Plan de pago enviado'],
  [{ status: 'active', ...ends, current_period_end: earlierToday }, 'Finalizado el 18 Mar', 'Archivar → archive'],
  [{ status: 'trialing', ...ends, current_period_end: later }, 'Finaliza 05 Abr', 'Pendiente de inicio → information'],
  [{ status: 'active', ...ends, current_period_end: later, planActive: true }, 'Finaliza 05 Abr'],
  [{ status: 'issue' }, 'Pago rechazado'],
  [{ status: 'incomplete' }, 'Pago no completado'],
  [{ status: 'canceled', ...ends, current_period_end: earlierToday }, 'Finalizado el 18 Mar', 'Archivar → archive'],
  [{ status: 'canceled', ...ends, current_period_end: earlierToday, archived: true }, 'Finalizado el 18 Mar'],
  [{ status: 'canceled', ...ends, current_period_end: later }, 'Cancelado con fin 05 Abr'],
  [{ status: 'past_due' }, 'Error en el pago', 'Nuevo intento en curso'],
  [{ status: 'canceled' }, 'Cancelado'],
  [{ status: 'past' }, 'past'],
  [{}],
] as const)('The status of a client with the plan %o says what the trainer has to know', (plan, ...lines) => {
  const said = clientStatus(plan, at).map(({ text, leadsTo }) => (leadsTo ? `${text} → ${leadsTo}` : text))
  expect(said).toEqual(lines)
})
