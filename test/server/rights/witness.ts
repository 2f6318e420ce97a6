import { indexes } from '@/server/declarations'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import type { Services } from '@/server/platform/services'

export const collectionNames = Object.keys(indexes) as ServerCollection[]

/** Something that the server did. */
export interface Deed {
  what: string
  /** All that it touched: of a document, what it was and what it is. */
  text: string
  collection?: ServerCollection
}

/** Sees all that the server writes and sends. The function that it gives tells what is new since the last time. */
export function witness({ changes, mail, push }: Services): () => Deed[] {
  const deeds: Deed[] = []
  const stored = new Map<string, string | undefined>()
  for (const collection of collectionNames) {
    // They are seen as they go.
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
