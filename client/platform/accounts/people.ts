import { computed } from 'vue'
import { Images } from '@/client/modules/Images'
import { Clients, Professionals } from '../collections'
import { userId } from './accounts'

/** The signed-in user's own record, once it has reached the page: other people's records lie beside it. */
export const ownTrainer = computed(() =>
  userId.value ? Professionals.findOne((trainer) => trainer.userId === userId.value) : undefined)
export const ownClient = computed(() =>
  userId.value ? Clients.findOne((client) => client.userId === userId.value) : undefined)

/** The address of a person's photo, by its `Images` id; whoever has none gets the same picture. */
export const photo = (imageId: string | undefined): string => Images.link(imageId) ?? '/img/user-profile.png'

interface Named {
  personalData: { name?: string; surname?: string }
}
export const fullName = (person: Named | undefined): string =>
  [person?.personalData.name, person?.personalData.surname].filter(Boolean).join(' ')
