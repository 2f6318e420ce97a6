import { indexes } from '@/server/declarations'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import type { Services } from '@/server/platform/services'

export const collectionNames = Object.keys(indexes) as ServerCollection[]

/** Something that the server has stored, removed or sent. */
export interface Effect {
  what: string
  /** All the data in it: for a document, the versions before and after the change. */
  text: string
  collection?: ServerCollection
}

/** Records everything that the server writes and sends. The returned function gives what is new since its last call. */
export function witness({ changes, mail, push }: Services): () => Effect[] {
  const deeds: Effect[] = []
  const stored = new Map<string, string | undefined>()
  for (const collection of collectionNames) {
    // Mails are recorded when they are sent.
    if (collection === 'mails') continue
    changes.watchers(collection).add({
      consider(change) {
        const name = `${collection} ${change.id}`
        const [was, is] = [stored.get(name), change.text()]
        stored.set(name, is)
        if (was === is) return
        const verb = is ? (was ? 'changed' : 'stored') : 'removed'
        deeds.push({ what: `${verb} ${name}`, text: `${is ?? ''}${was ?? ''}`, collection })
      },
      reload() {},
    }, {})
  }
  mail.send = async (sent) => void deeds.push({ what: `mailed "${sent.subject}"`, text: JSON.stringify(sent) })
  push.send = (...sent) => void deeds.push({ what: 'rang a phone', text: JSON.stringify(sent) })
  return () => deeds.splice(0)
}
