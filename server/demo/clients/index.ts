import type { RecentTask } from '@/collections/calEvents'
import { timeOf } from '../days'
import { clientNamed, records } from '../records'

/** The trainers' feed of what clients have done lately. */

const feed: [client: string, daysAgo: number, hour: string, type: RecentTask['type'], text: string][] = [
  ['Carmen', 0, 'now', 'workout', 'Empuje y tirón'],
  ['Marta', 1, '20:12', 'cardio', 'Correr'],
  ['Carmen', 1, '18:45', 'bodyPhoto', ''],
  ['Carmen', 1, '18:40', 'bodyStats', ''],
  ['Javier', 2, '21:30', 'workout', 'Pierna y glúteo'],
  ['Marta', 2, '19:02', 'workout', 'Pierna y glúteo'],
  ['Pablo', 2, '17:48', 'workout', 'Pierna y glúteo'],
  ['Elena', 3, '10:15', 'completedForm', 'Hábitos'],
  ['Javier', 4, '19:31', 'liveSession', 'Movilidad en grupo'],
  ['Andrés', 7, '13:05', 'workout', 'Pierna y glúteo'],
  ['Raúl', 8, '08:20', 'cardio', 'Correr'],
]

export default records(async (studio) => {
  for (const [name, daysAgo, hour, type, text] of feed) {
    const { _id: clientId, subscriptionData: { professionalId } } = clientNamed(studio, name)
    await studio.db.recentTasks.insert({ clientId, professionalId, type, text, date: timeOf(daysAgo, hour) })
  }
})
