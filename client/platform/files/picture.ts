import { CallError } from '../connection/serverConnection'

/** Scales a photo down before anything else, since a phone's photo has ten times the pixels that screens show. */

/**
 * The value of `accept` for file inputs. Safari converts a photo in the phone's own format to one of these types, but
 * not if `accept` allows any picture.
 */
export const pictureTypes = 'image/jpeg,image/png,image/webp,image/gif'

/**
 * Pixels of the longest side of a photo (4:3). A longer picture gets as many pixels in all, and so a longer side:
 * otherwise a long screenshot would be too narrow to read.
 */
const longest = { picture: 1600, small: 480 }
const largest = 500_000

export interface Prepared {
  file: File
  /** A JPEG for lists, in base64. It is sent with the call that announces the file. */
  small?: string
}

export async function preparePicture(file: File): Promise<Prepared> {
  const photo = await read(file)
  const picture = draw(photo, longest.picture)
  const small = draw(picture, longest.small, '#fff').toDataURL('image/jpeg', 0.7).replace(/^.*,/, '')
  const isSmall = photo.width === picture.width && photo.height === picture.height && file.size < largest
  // GIF and WebP pictures may be animated, so they are sent as they are.
  if (/gif|webp/.test(file.type) || (isSmall && pictureTypes.includes(file.type || '?'))) return { file, small }

  const type = file.type === 'image/jpeg' || isOpaque(picture) ? 'image/jpeg' : 'image/png'
  const bytes = await new Promise<Blob | null>((resolve) => picture.toBlob(resolve, type, 0.85))
  const name = type === file.type ? file.name : file.name.replace(/(\.\w+)?$/, type.replace('image/', '.'))
  return { file: bytes ? new File([bytes], name, { type }) : file, small }
}

/** Loads a photo into an `<img>`, which every browser turns the way the phone was held. */
async function read(file: File): Promise<HTMLImageElement> {
  const photo = Object.assign(new Image(), { src: URL.createObjectURL(file) })
  try {
    await photo.decode()
    return photo
  } catch {
    throw new CallError('No podemos abrir esta foto: o está dañada, o no es JPG, PNG, WebP ni GIF.')
  } finally {
    URL.revokeObjectURL(photo.src)
  }
}

function draw(from: HTMLImageElement | HTMLCanvasElement, side: number, ground = 'transparent'): HTMLCanvasElement {
  const sideAsPhoto = Math.sqrt((from.width * from.height) / 0.75)
  const scale = Math.min(1, side / Math.min(sideAsPhoto, Math.max(from.width, from.height)))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(from.width * scale))
  canvas.height = Math.max(1, Math.round(from.height * scale))
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.fillStyle = ground
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(from, 0, 0, canvas.width, canvas.height)
  return canvas
}

function isOpaque(canvas: HTMLCanvasElement): boolean {
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
  return data.every((value, index) => index % 4 !== 3 || value === 255)
}
