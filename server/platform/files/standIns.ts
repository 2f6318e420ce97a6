import type { StoredFile } from '@/collections/files'
import type { Upload } from '../database/documents/types'
import type { Services } from '../services'

/** A record may refer to a picture that is still uploading. Until it has arrived, the one that it replaces is shown. */

const isOfPicture = (upload: Upload): upload is Upload<'Images'> => upload.collection === 'Images'

/** Shows the former picture until the new one has arrived. To be called whenever a picture replaces another. */
export async function replacePicture({ db }: Pick<Services, 'db'>, id?: string, former?: string): Promise<void> {
  if (!id || !former || id === former) return
  const [upload, before] = await Promise.all([db.uploads.get(id), db.Images.get(former)])
  if (!upload || !isOfPicture(upload) || !before) return
  // If the new picture has arrived, its record exists, and is left as it is.
  await db.Images.insertMissing([{ ...upload.file, _id: id, standIn: before.standIn ?? former }])
}

/** Returns the file whose bytes are sent: the former picture, or the file itself once it has arrived. */
export const shownFile = async <File extends StoredFile>({ db }: Pick<Services, 'db'>, file: File) =>
  file.standIn ? db.Images.get(file.standIn) : file
