import type { LibraryItem } from './library'
import type { Document, Instant } from './types'

/** The record of an uploaded file. */
export interface StoredFile<Meta = ImageMeta | DocumentMeta | VoiceNoteMeta> extends Document {
  name: string
  /** Bytes. */
  size: number
  /** Media type, such as "image/png". */
  type: string
  meta: Meta
  /** It does not tell where it was taken. Earlier ones may, until somebody asks for them. */
  isClean?: boolean
  /** Of a picture that is still on its way: the one whose place it takes, and which shows until it is there. */
  standIn?: string
}

export interface ImageMeta {
  createdAt: Instant
  /** Absent on the photo of a trainer who is just joining a team. */
  type?:
    | 'profilePhoto'
    | 'logo'
    | 'bodyPhoto'
    | 'resultWorkoutPhoto'
    | 'exercisePhoto'
    | 'recipePhoto'
    | 'landingPhoto'
  /** The trainer or client whom the picture belongs to. */
  professionalId?: string
  clientId?: string
  /** The manager's id of the team that it was uploaded in, as in `DocumentMeta`. */
  team?: string
}

export interface DocumentMeta {
  createdAt: Instant
  visibleAllClients: boolean
  name: string
  description: string
  team: string
  /** The trainer who uploaded it. */
  professionalId?: string
}

export interface VoiceNoteMeta {
  createdAt: Instant
  /** Ids of the partners' records. */
  from: string
  to: string
  /** "mm:ss" */
  duration: string
}

/** A document that a trainer shares with clients. */
export interface FileForClients extends LibraryItem {
  description: string
  /** False: only the clients whose record names it see it. */
  visibleAllClients: boolean
  /** The file in `Documents`. */
  docId: string
}

const megabytes = (count: number) => `Por favor, sube un archivo de tamaño menor de ${count}MB`

/** The largest files that are taken, in bytes, and what is said of larger ones. */
const limits = {
  Images: { largest: 5_485_760, message: megabytes(5) },
  Documents: { largest: 31_457_280, message: megabytes(30) },
  VoiceNotes: { largest: 31_457_280, message: megabytes(30) },
}

export type FileCollectionName = keyof typeof limits
export const fileCollectionNames = Object.keys(limits) as FileCollectionName[]

/** Why a file of this size is refused, if it is. */
export function sizeProblem(collection: FileCollectionName, size: number): string | undefined {
  const { largest, message } = limits[collection]
  if (size > largest) return message
  return size ? undefined : 'El archivo está vacío'
}
