import type { StoredFile } from '@/collections/files'
import type { Upload } from '../database/documents/types'
import type { Services } from '../services'

/** A record may name a picture that is still on its way. The one that had its place shows until it is there. */

const isOfPicture = (upload: Upload): upload is Upload<'Images'> => upload.collection === 'Images'

/** To be told of each picture that takes the place of another. */
export async function replacePicture({ db }: Pick<Services, 'db'>, id?: string, former?: string): Promise<void> {
  if (!id || !former || id === former) return
  const [upload, before] = await Promise.all([db.uploads.get(id), db.Images.get(former)])
  if (!upload || !isOfPicture(upload) || !before) return
  // Nothing is changed where it has arrived.
  await db.Images.insertMissing([{ ...upload.file, _id: id, standIn: before.standIn ?? former }])
}

/** The file whose bytes show: the picture itself once it is there. */
export const shownFile = async <File extends StoredFile>({ db }: Pick<Services, 'db'>, file: File) =>
  file.standIn ? db.Images.get(file.standIn) : file
