import type { Path } from '@/both/selector'
import type { ServerDocuments } from './documents'

interface Index<T> {
  fields?: Path<T>[]
  unique?: Path<T>[]
  lists?: Path<T>[]
  /** Fields that queries select by together with a span of time. */
  dated?: [field: Path<T>, time: Path<T>][]
}

/** Fields that queries select by (`fields`), lists that they look into (`lists`), and values that only one document may hold. */
export const indexes: { [K in keyof ServerDocuments]: Index<ServerDocuments[K]> } = {
  accounts: { unique: ['emailKey'] },
  activity: {},
  addons: { fields: ['professionalId'] },
  calEvents: { dated: [['clientId', 'date']] },
  calEventsProf: { fields: ['team', 'owner'] },
  clients: { unique: ['userId'], fields: ['subscriptionData.professionalId'], lists: ['subscriptionData.collaboratorId'] },
  consentsLog: {},
  conversations: { fields: ['clientId', 'professionalId', 'collaboratorId', 'managerId'] },
  exercises: { fields: ['team', 'public'] },
  filesForClients: { fields: ['team'] },
  food: { fields: ['team', 'public'] },
  guests: { fields: ['professionalId'] },
  leads: { fields: ['professionalId'] },
  liveSessions: { fields: ['team'] },
  messages: { fields: ['from._id', 'to._id'] },
  nutritionPlans: { fields: ['team', 'public'] },
  professionals: { unique: ['userId', 'personalData.subdomain'], fields: ['subscriptionData.teamProfessional'] },
  programs: { fields: ['team', 'public'] },
  recentTasks: { dated: [['professionalId', 'date'], ['clientId', 'date']] },
  recipes: { fields: ['team', 'public'] },
  videoSessions: { fields: ['team', 'public'] },
  workouts: { fields: ['team', 'public'] },
  Images: { fields: ['meta.team', 'meta.professionalId', 'meta.clientId'] },
  Documents: { fields: ['meta.team'] },
  VoiceNotes: { fields: ['meta.from', 'meta.to'] },
  secrets: {},
  uploads: {},
}

export type ServerCollection = keyof ServerDocuments
export const collectionNames = Object.keys(indexes) as ServerCollection[]
