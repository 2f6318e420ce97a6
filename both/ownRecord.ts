import type { Professional } from '@/collections/professionals'
import { Refusal } from './platform/caller'
import type { MutationContext } from './platform/mutation'

const noRecord = () => new Refusal('No encontramos tu perfil.')

export async function ownRecord({ db, caller }: MutationContext): Promise<Professional> {
  const own = await db.professionals.get(caller.trainerId)
  if (!own) throw noRecord()
  return own
}

/** Makes a mutation with which trainers change their own record, whatever their role. */
export const changeOwnRecord =
  <Args extends unknown[]>(change: (trainer: Professional, ...args: Args) => void) =>
    async ({ db, caller }: MutationContext, ...args: Args): Promise<void> => {
      if (!(await db.professionals.update(caller.trainerId, (trainer) => change(trainer, ...args)))) throw noRecord()
    }
