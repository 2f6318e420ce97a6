import type { NutritionPlan } from '@/collections/nutrition'
import { writtenPlan } from '../../nutrition/writtenPlan'
import { deed, place, type StormArea } from '../act'

interface Held extends NutritionPlan {
  clientId: string
  isWaiting: boolean
}

/** The plans of clients. An archived client does not see hers until she is reactivated. */
const held = place<Held>(
  (read) => read('clients').flatMap(({ _id: clientId, nutrition, subscriptionData }) =>
    (nutrition?.plan ?? []).map((plan) => ({ ...plan, clientId, isWaiting: !!subscriptionData.archived }))),
  ({ clientId, isWaiting }, { part }, reaches) => reaches(clientId) && !(isWaiting && part === 'client'),
)

const library = place<NutritionPlan>(
  (read) => read('nutritionPlans').filter(({ removed }) => !removed),
  (_, { part }) => part !== 'client',
)

const gone = /No encontramos/

export const area: StormArea = {
  acts: {
    'writes a diet for a client': {
      by: ['owner', 'collaborator'],
      does: ({ mark, client }) =>
        deed('addNutritionPlanToClient', [writtenPlan({ _id: mark, name: mark }), client.id, null], { in: held }),
    },
    'takes a diet from a client': {
      by: ['owner', 'collaborator'],
      does({ client, read, oneOf }) {
        const removes = oneOf(read('clients').find(({ _id }) => _id === client.id)?.nutrition?.plan ?? [])
        return removes && deed('removeNutritionPlanToClient', [client.id, removes._id], { removes })
      },
    },
    'writes a diet': {
      by: ['owner', 'collaborator'],
      does: () => deed('addNutritionPlanPrivate', [writtenPlan()], { in: library }),
    },
    'copies a diet': {
      by: ['owner', 'collaborator'],
      does({ read, oneOf }) {
        const plan = oneOf(read('nutritionPlans').filter(({ name }) => !name.includes('copia')))
        return plan && deed('duplicateNutritionPlan', [plan._id], { in: library })
      },
      refusals: gone,
    },
    'removes a diet': {
      by: ['owner', 'collaborator'],
      does({ me, read, oneOf }) {
        const removes = oneOf(read('nutritionPlans').filter(({ owner }) => owner === me.id))
        return removes && deed('removeNutritionPlan', [removes._id], { removes })
      },
      refusals: gone,
    },
  },

  screens: ({ part }) => (part === 'client' ? [] : [['allNutritionPlans', []]]),
}
