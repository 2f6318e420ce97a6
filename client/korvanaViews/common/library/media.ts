import { Images } from '@/client/modules/Images'
import type { Media } from '@/collections/library'
import { videoStill } from '../video/youtube'

/** The still of an item's video, else its first photo (nothing until its record has come), else the stand-in. */
export function pictureOf({ url, images }: Partial<Media>, standIn: string): string | undefined {
  const [first] = images || []
  return videoStill(url) ?? (first ? Images.link(first) : standIn)
}
