import type { Document, Instant, Version } from './types'

/** What every item of a trainer's library carries beside its content. */
export interface LibraryItem extends Document {
  name: string
  /** The author's `Professionals` id; items of the shared catalogue may have neither author nor team. */
  owner?: string
  ownerName: string
  /** The `Professionals` id of the manager of the author's team. */
  team?: string
  /** Part of the shared catalogue, which no trainer may change. */
  public: boolean
  removed: boolean
  createdAt: Instant
  updatedAt: Instant
  version?: Version
  /** What lists show of an item whose content they leave out: made of that whenever it is stored. */
  cover?: Partial<Media>[]
}

/** An item shows a video, up to three pictures (`Images` ids), or nothing. */
export interface Media {
  url: string | false
  images: string[] | false
}
