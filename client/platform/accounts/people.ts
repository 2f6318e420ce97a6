import { computed } from 'vue'
import { isWhole as isWholeTrainer, type TrainerRow } from '@/both/account/rows'
import { isWhole } from '@/both/clients/rows'
import type { Picked } from '@/both/platform/selector'
import { Images } from '@/client/modules/Images'
import type { Client } from '@/collections/clients'
import type { ownWholeFields } from '@/server/clients/fields'
import { Clients, Professionals } from '../collections'
import { userId } from './accounts'

export { fullName } from '@/both/people'

/** The signed-in trainer's own record, once the page has received it. The collection holds other trainers too. */
export const ownTrainer = computed(() => {
  const own = userId.value ? Professionals.findOne((trainer) => trainer.userId === userId.value) : undefined
  return own && isWholeTrainer(own) ? own : undefined
})

/** The fields that clients get of their own record. Their trainers get more. */
type OwnClient = Picked<Client, '_id' | typeof ownWholeFields[number]>
export const ownClient = computed((): OwnClient | undefined =>
  wholeClient(userId.value && Clients.findOne((client) => isWhole(client) && client.userId === userId.value)?._id))

/** Returns the whole record of a client, once the page has received it. Lists contain only a small part of it. */
export const wholeClient = (id: string | undefined): Client | undefined => Clients.whole(id, isWhole)

/** Returns the address of a person's photo by its id in `Images`, or that of a default picture. */
export const photo = (imageId: string | undefined): string => Images.small(imageId) ?? '/img/user-profile.png'

/** Returns the trainer whose pages have this subdomain. */
export const trainerAt = (subdomain: string): TrainerRow | undefined =>
  Professionals.findOne(({ personalData }) => personalData?.subdomain === subdomain)
