import { daysFromNow, midnight } from '../days'
import { storePicture } from '../files'
import { clientNamed, type Studio } from '../records'

/** Marta sent her photos four weeks ago: they are in her task, and in her evolution. */
export async function sendPhotos(studio: Studio): Promise<void> {
  const { db, laura } = studio
  const clientId = clientNamed(studio, 'Marta')._id
  const [date, createdAt] = [midnight(-28), daysFromNow(-28)]
  const view = (name: string) =>
    storePicture(studio, `marta-${name}.jpg`, { type: 'bodyPhoto', clientId, team: laura._id, createdAt })
  const photo = { front: await view('front'), side: await view('side'), date }

  await db.calEvents.insert({
    clientId, professionalId: laura.userId, type: 'bodyPhoto', title: 'Fotos de progreso', date, photo,
    completed: true, removed: false, createdAt,
  })
  await db.clients.update(clientId, ({ evolution }) => void (evolution.photos = [...evolution.photos ?? [], photo]))
}
