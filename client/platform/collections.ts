import type { TrainerRow } from '@/both/account/rows'
import type { ClientRow } from '@/both/clients/rows'
import type { PlanRow } from '@/both/nutrition/rows'
import type { EventRow } from '@/both/planning/rows'
import type { ProgramRow } from '@/both/programs/rows'
import type { WorkoutRow } from '@/both/training/rows'
import type { Cached } from './connection/cache'
import { cache } from './connection/page'

/**
 * The documents that this page has received, by collection. Reading is reactive. Nothing is written here: every change
 * is a call to the server.
 */
export const Addons = cache.collection('addons')
export const CalEvents: Cached<EventRow> = cache.collection('calEvents')
export const CalEventsProf = cache.collection('calEventsProf')
export const Clients: Cached<ClientRow> = cache.collection('clients')
export const Conversations = cache.collection('conversations')
export const Exercises = cache.collection('exercises')
export const FilesForClients = cache.collection('filesForClients')
export const Food = cache.collection('food')
export const Guests = cache.collection('guests')
export const LiveSessions = cache.collection('liveSessions')
export const Messages = cache.collection('messages')
export const NutritionPlans: Cached<PlanRow> = cache.collection('nutritionPlans')
export const Professionals: Cached<TrainerRow> = cache.collection('professionals')
export const Programs: Cached<ProgramRow> = cache.collection('programs')
export const RecentTasks = cache.collection('recentTasks')
export const Recipes = cache.collection('recipes')
export const VideoSessions = cache.collection('videoSessions')
export const Workouts: Cached<WorkoutRow> = cache.collection('workouts')

/** Collections that only the server has. No page receives their documents. */
export const Activity = cache.collection('activity')
export const ConsentsLog = cache.collection('consentsLog')
export const Leads = cache.collection('leads')
