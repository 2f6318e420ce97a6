import { isDrawing } from '@/both/training/drawings'
import { Images } from '@/client/modules/Images'
import type { Media } from '@/collections/library'
import { videoStill } from '../video/youtube'

/**
 * Returns the still of an item's video, else its first photo (nothing until its record is loaded), else `standIn`. If
 * the photos are an exercise's drawings, the second is used: the end says more than the start, where most people just
 * stand.
 */
export function pictureOf({ url, images }: Partial<Media>, standIn: string): string | undefined {
  const [first, second] = images || []
  const shown = second && isDrawing(second) ? second : first
  return videoStill(url) ?? (shown ? Images.small(shown) : standIn)
}
