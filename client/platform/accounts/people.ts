import { computed } from 'vue'
import { Images } from '@/client/modules/Images'
import type { Professional } from '@/collections/professionals'
import { Clients, Professionals } from '../collections'
import { userId } from './accounts'

export { shownName as fullName } from '@/both/people'

/** The signed-in user's own record, once it has reached the page: other people's records lie beside it. */
export const ownTrainer = computed(() =>
  userId.value ? Professionals.findOne((trainer) => trainer.userId === userId.value) : undefined)
export const ownClient = computed(() =>
  userId.value ? Clients.findOne((client) => client.userId === userId.value) : undefined)

/** The address of a person's photo, by its `Images` id; whoever has none gets the same picture. */
export const photo = (imageId: string | undefined): string => Images.small(imageId) ?? '/img/user-profile.png'

/** The trainer whose pages have this subdomain. */
export const trainerAt = (subdomain: string): Professional | undefined =>
  Professionals.findOne(({ personalData }) => personalData?.subdomain === subdomain)
