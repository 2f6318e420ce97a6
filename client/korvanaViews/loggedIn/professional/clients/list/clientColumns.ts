import type { ClientRow } from '@/both/clients/rows'
import { today } from '@/client/korvanaViews/common/calendar/today'
import type { GridColumn } from '@/client/korvanaViews/common/grid/grid'
import { getStringCollaborators } from '@/client/korvanaViews/common/people/trainerContext'
import { fullName } from '@/client/platform/accounts/people'
import { formatLocalDate } from '@/imports/startup/client/helpers/template/date-time'

/** The columns of the client lists. `ClientGrid` renders the cells that need more than text. */

function lastActivityOf({ subscriptionData: { compliance } }: ClientRow): string {
  const last = compliance.lastCalEventCompleted
  if (!last) return 'Nunca'
  return last >= today.value ? 'Hoy' : formatLocalDate(last)
}

export const clientColumns = {
  email: { id: 'email', header: 'Email', value: ({ personalData }) => personalData.email },
  pix: { id: 'pix', phone: 'picture' },
  name: { id: 'name', header: 'Nombre', value: fullName, phone: 'title', translate: 'no' },
  plan: { id: 'plan', header: 'Plan', value: ({ subscriptionData }) => subscriptionData.plan_name },
  subscription: { id: 'subscription', header: 'Estado', value: ({ subscriptionData }) => subscriptionData.status },
  collaborator: {
    id: 'collaborator',
    header: 'Entrenador',
    value: ({ subscriptionData }) => getStringCollaborators(subscriptionData.collaboratorId),
    trainers: ({ subscriptionData }) => subscriptionData.collaboratorId ?? [],
    phone: 'none',
  },
  createdAt: {
    id: 'createdAt',
    header: 'Activación',
    value: ({ createdAt }) => createdAt,
    text: ({ createdAt }) => formatLocalDate(createdAt),
    unsearched: true,
    phone: 'none',
  },
  tags: { id: 'tags', header: 'Etiquetas', value: ({ tags }) => tags?.join(), unsearched: true, phone: 'none' },
  complianceOrder: {
    id: 'complianceOrder',
    header: 'Cumplimiento',
    value: ({ subscriptionData }) => subscriptionData.compliance.month,
    unsearched: true,
    phone: 'end',
  },
  lastCalEventCompleted: {
    id: 'lastCalEventCompleted',
    header: 'Última actividad',
    value: ({ subscriptionData }) => subscriptionData.compliance.lastCalEventCompleted,
    text: lastActivityOf,
    unsearched: true,
    phone: 'none',
  },
  unreadPurchases: {
    id: 'unreadPurchases',
    header: 'Compras recientes',
    value: ({ subscriptionData }) => Number(subscriptionData.unreadPurchases ?? false),
    unsearched: true,
    phone: 'none',
  },
} satisfies Record<string, GridColumn<ClientRow>>
