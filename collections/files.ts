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
  /** True if the file does not contain the place where it was taken. Older files are cleaned when first requested. */
  isClean?: boolean
  /** Only while a picture uploads: the id of the one that it replaces, which is shown until then. */
  standIn?: string
}

export interface ImageMeta {
  createdAt: Instant
  /** Missing on the photo of a trainer who is just joining a team. */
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
  /** The id of the manager of the team in which the picture was uploaded, as in `DocumentMeta`. */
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
  /** False if only clients whose `documents` contain its id can see it. */
  visibleAllClients: boolean
  /** The id of the file in `Documents`. */
  docId: string
}

const megabytes = (count: number) => `Por favor, sube un archivo de tamaño menor de ${count}MB`

/** The size of the largest accepted files in bytes, and the message for larger ones. */
const limits = {
  Images: { largest: 5_485_760, message: megabytes(5) },
  Documents: { largest: 31_457_280, message: megabytes(30) },
  VoiceNotes: { largest: 31_457_280, message: megabytes(30) },
}

export type FileCollectionName = keyof typeof limits
export const fileCollectionNames = Object.keys(limits) as FileCollectionName[]

/** Returns why a file of this size is refused, or nothing if it is accepted. */
export function sizeProblem(collection: FileCollectionName, size: number): string | undefined {
  const { largest, message } = limits[collection]
  if (size > largest) return message
  return size ? undefined : 'El archivo está vacío'
}
