import type { CalEvent, CalEventProf, RecentTask } from './calEvents'
import type { Conversation, Message } from './chat'
import type { Client } from './clients'
import type { DocumentMeta, FileForClients, ImageMeta, StoredFile, VoiceNoteMeta } from './files'
import type { Guest, Lead } from './guests'
import type { Food, NutritionPlan, Recipe } from './nutrition'
import type { Addon } from './payments'
import type { Professional } from './professionals'
import type { Program } from './programs'
import type { LiveSession, VideoSession } from './sessions'
import type { Document } from './types'
import type { Exercise, Workout } from './workouts'

/** The type of the documents in each collection, by its stored name. */
export interface Documents {
  activity: Document
  addons: Addon
  calEvents: CalEvent
  calEventsProf: CalEventProf
  clients: Client
  consentsLog: Document
  conversations: Conversation
  exercises: Exercise
  filesForClients: FileForClients
  food: Food
  guests: Guest
  leads: Lead
  liveSessions: LiveSession
  messages: Message
  nutritionPlans: NutritionPlan
  professionals: Professional
  programs: Program
  recentTasks: RecentTask
  recipes: Recipe
  videoSessions: VideoSession
  workouts: Workout

  Images: StoredFile<ImageMeta>
  Documents: StoredFile<DocumentMeta>
  VoiceNotes: StoredFile<VoiceNoteMeta>
}

export type CollectionName = keyof Documents
