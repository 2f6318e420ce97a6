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

/** The signed-in user's own record, once it has reached the page: other people's records lie beside it. */
export const ownTrainer = computed(() => {
  const own = userId.value ? Professionals.findOne((trainer) => trainer.userId === userId.value) : undefined
  return own && isWholeTrainer(own) ? own : undefined
})

/** He gets less of it than his trainers do. */
type OwnClient = Picked<Client, '_id' | typeof ownWholeFields[number]>
export const ownClient = computed((): OwnClient | undefined =>
  wholeClient(userId.value && Clients.findOne((client) => isWhole(client) && client.userId === userId.value)?._id))

/** Lists leave out most of a client. This gives the whole record, once it has come. */
export const wholeClient = (id: string | undefined): Client | undefined => Clients.whole(id, isWhole)

/** The address of a person's photo, by its `Images` id; whoever has none gets the same picture. */
export const photo = (imageId: string | undefined): string => Images.small(imageId) ?? '/img/user-profile.png'

/** The trainer whose pages have this subdomain. */
export const trainerAt = (subdomain: string): TrainerRow | undefined =>
  Professionals.findOne(({ personalData }) => personalData?.subdomain === subdomain)
