import type { Document, Instant } from './types'

/** Partners are named by the id of their `Clients` or `Professionals` record. */
export interface Message extends Document {
  /** The text, or the `VoiceNotes` id of a voice note. */
  content: string
  /** Present on voice notes only, like the duration ("mm:ss"). */
  type?: 'audio'
  duration?: string
  from: { _id: string }
  to: { _id: string }
  /** The same for both directions, so that one index finds the latest of them. Pages do not receive it. */
  pair?: string
  createdAt: Instant
  seen: boolean
  removed?: true
}

/** A voice note on its way to becoming a message. */
export interface VoiceNote {
  type: 'audio'
  /** `VoiceNotes` id. */
  id: string
  duration: string
}

/** The summary of all messages between two partners. A side has something unread only when its flag is false. */
export type Conversation = ClientConversation | TeamConversation

interface AnyConversation extends Document {
  updatedAt: Instant
  lastMessageDate: Instant
  lastMessageText: string | VoiceNote
  /** Present when the last message was a voice note. */
  type?: 'audio'
  /** False once one of the two has left the team: it stays to be read. */
  active: boolean
}

/** Between a client and a trainer. */
export interface ClientConversation extends AnyConversation {
  clientId: string
  clientName: string
  clientImage?: string
  clientArchived?: true
  clientRead?: boolean
  professionalId: string
  professionalName: string
  professionalImage?: string
  professionalRead?: boolean
}

/** Between a collaborator and the manager of his team. */
export interface TeamConversation extends AnyConversation {
  collaboratorId: string
  collaboratorName: string
  collaboratorImage?: string
  collaboratorRead?: boolean
  managerId: string
  managerName: string
  managerImage?: string
  managerRead?: boolean
}
