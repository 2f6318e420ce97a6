import type { Media } from '@/collections/library'

/** An item's media in its form. Both link and photos are kept: the choice between them counts only when it is saved. */
export interface MediaDraft {
  media: 'video' | 'image' | 'none'
  url: string
  images: string[]
}

export function mediaDraftOf(item?: Media): MediaDraft {
  const images = [...(item?.images || [])]
  const withoutVideo = images.length ? 'image' : 'none'
  return { media: !item || item.url ? 'video' : withoutVideo, url: item?.url || '', images }
}

export const chosenMedia = ({ media, url, images }: MediaDraft): Media =>
  ({ url: media === 'video' && url.trim(), images: media === 'image' && [...images] })
