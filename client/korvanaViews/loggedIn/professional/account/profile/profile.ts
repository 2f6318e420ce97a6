import { changesOfPerson } from '@/client/korvanaViews/common/fields/merging'
import type { ServiceMode } from '@/collections/people'
import type { Professional } from '@/collections/professionals'

/** Texts and functions that the forms for a trainer's profile share. */

export const profileSaved = { title: '¡Enhorabuena!', text: 'Perfil actualizado con éxito' }

export const modes: { id: ServiceMode; value: ServiceMode; label: string }[] = [
  { id: 'remote', value: 'remote', label: 'Online' },
  { id: 'presential', value: 'presential', label: 'Presencial' },
  { id: 'hybrid', value: 'hybrid', label: 'Ambos' },
]

export const sampleDescription = 'Ej: Entrenador personal con 5 años de experiencia en fuerza y pérdida de grasa'

export function profileOf({ personalData, subscriptionData }: Professional) {
  const { name = '', surname = '', description = '', phone = '', birthdate = '' } = personalData
  return { name, surname, description, phone, birthdate, mode: subscriptionData.mode }
}

type Profile = ReturnType<typeof profileOf>

export const changesIn = (profile: Profile, begun: Profile, { _id }: Professional) =>
  ({ professionalId: _id, ...changesOfPerson(profile, begun) })
