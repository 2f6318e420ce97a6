import type { Document, Instant, Version } from './types'

/** The fields that every item of a trainer's library has beside its content. */
export interface LibraryItem extends Document {
  name: string
  /** The author's `Professionals` id. Items of the shared catalogue may have neither author nor team. */
  owner?: string
  ownerName: string
  /** The `Professionals` id of the manager of the author's team. */
  team?: string
  /** True for items of the shared catalogue, which no trainer may change. */
  public: boolean
  removed: boolean
  createdAt: Instant
  updatedAt: Instant
  version?: Version
  /** The pictures that lists show, since they do not load the item's content. Updated whenever the item is stored. */
  cover?: Partial<Media>[]
}

/** The media of an item: a video, up to three pictures (`Images` ids), or nothing. */
export interface Media {
  url: string | false
  images: string[] | false
}
