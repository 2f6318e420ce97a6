import type { Document, Instant } from './types'

/** A message between two partners, whose ids are those of their `Clients` or `Professionals` records. */
export interface Message extends Document {
  /** The text, or the `VoiceNotes` id of a voice note. */
  content: string
  /** Only on voice notes, like the duration ("mm:ss"). */
  type?: 'audio'
  duration?: string
  from: { _id: string }
  to: { _id: string }
  /** Identifies the two partners in both directions, so that one index finds the latest message. Not sent to pages. */
  pair?: string
  createdAt: Instant
  seen: boolean
  removed?: true
}

/** A voice note as pages send it, and as conversations store it for the last message. */
export interface VoiceNote {
  type: 'audio'
  /** `VoiceNotes` id. */
  id: string
  duration: string
}

/** The summary of all messages between two partners. Messages are unread only for a partner whose `…Read` is false. */
export type Conversation = ClientConversation | TeamConversation

interface AnyConversation extends Document {
  updatedAt: Instant
  lastMessageDate: Instant
  lastMessageText: string | VoiceNote
  /** Only if the last message was a voice note. */
  type?: 'audio'
  /** False once one of the two has left the team. The messages can still be read. */
  active: boolean
}

/** A conversation between a client and a trainer. */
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

/** A conversation between a collaborator and the manager of the team. */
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
