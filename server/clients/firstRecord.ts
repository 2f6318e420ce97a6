import { bodyWeightId } from '@/both/evolution/metrics'
import type { New } from '@/both/platform/store'
import type { Client, ClientPersonalData, FirstAnswers } from '@/collections/clients'
import type { ClientMetric } from '@/collections/evolution'
import type { FormTemplate } from '@/collections/forms'
import { nothingMissed } from '@/collections/people'
import type { Professional } from '@/collections/professionals'
import { type Instant, now } from '@/collections/types'
import { sendForm } from '@/server/forms/shared/sendForm'
import type { Account } from '@/server/platform/database/documents/types'
import { newId } from '@/server/platform/database/store'

/** The team that a new client joins. */
export interface Team {
  owner: Professional
  isInviting: boolean
  /** Trainers who look after the client: members who have invited them, or an owner who works alone. */
  trainerIds: string[]
  /** The form templates of the owner and of the inviting members. */
  forms: FormTemplate[]
}

/** Returns the record of a new guest: the answers of the sign-up, and what the team gives to every new client. */
export function firstRecord(
  { _id: userId, email, isUnconfirmed }: Account,
  answers: FirstAnswers,
  { owner, isInviting, trainerIds, forms }: Team,
  tags?: string[],
): New<Client> {
  const at = now()
  const goalText = `Objetivo en formulario de registro: ${answers.target ?? ''}`
  return {
    userId,
    tags: tags && [...new Set(tags)],
    personalData: { isEmailUnconfirmed: isUnconfirmed, ...personalDataOf(answers, email, goalText, forms) },
    subscriptionData: {
      professionalId: owner._id,
      collaboratorId: trainerIds,
      isUninvited: isInviting ? undefined : isUnconfirmed,
      compliance: nothingMissed,
      status: 'activeGuest',
      plan_name: 'Invitado',
    },
    evolution: { height: answers.height, goalText, metrics: metricsOf(owner, answers.weight, at) },
    notifications: { chat: false, task: false },
    consents: { terms: true, updateDate: at },
    createdAt: at,
  }
}

function personalDataOf(
  { name, surname, gender, birthdate, ...health }: FirstAnswers, email: string, notes: string, forms: FormTemplate[],
): ClientPersonalData {
  const { parq1, parq2, parq3, parq4, parq5, parq6, parq7 } = health
  const person: ClientPersonalData = {
    name, surname, email, gender, notes,
    birthdate: `${birthdate}T00:00:00.000Z`,
    parQ: [parq1, parq2, parq3, parq4, parq5, parq6, parq7],
  }
  sendFirstForms(person, forms)
  return person
}

/** Sends the forms that are marked as automatic for new clients. */
export function sendFirstForms(person: ClientPersonalData, forms: FormTemplate[]): void {
  for (const form of forms) if (form.automatic && form.questions.length) sendForm(person, form, newId())
}

/** Returns the first metrics: the body weight with the value of the sign-up, and the trainer's own ones without. */
function metricsOf({ customMetrics = [] }: Professional, weight: string, at: Instant): ClientMetric[] {
  const bodyWeight = {
    id: bodyWeightId, name: 'Peso corporal', unit: 'kg',
    current: weight, goal: weight, data: [{ t: at, y: weight }], updatedAt: at,
  }
  const others = customMetrics.filter(({ id }) => id !== bodyWeightId)
  return [bodyWeight, ...others.map(({ id, name, unit }) => ({ id, name, unit }))]
}
