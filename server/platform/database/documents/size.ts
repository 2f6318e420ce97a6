import { Refusal } from '@/both/platform/caller'
import type { Document } from '@/collections/types'
import { type Parted, textOf, whole } from './history'
import type { ServerCollection } from './types'

/** Limits the size of documents, to several times what the most diligent trainer or client writes. */

const megabyte = 1024 * 1024

const usual = { largest: 2 * megabyte, reason: 'Es demasiado grande para guardarlo. Acórtalo o divídelo.' }
const bounds: { [K in ServerCollection]?: typeof usual } = {
  clients: {
    largest: 4 * megabyte,
    reason: 'Esta ficha está llena. Elimina registros o planes antiguos para guardar más.',
  },
  programs: { largest: 7 * megabyte, reason: 'Este programa es demasiado grande. Divídelo en varios.' },
}

/** Bytes by which even a full document may grow, for marks and dates: a client with a full record can be archived. */
export const mark = 100
const roomForMarks = 1.25

/** Serialises a document, and refuses it if it is too large together with its history. It may always shrink. */
export function boundedText<T extends Document>(
  collection: ServerCollection, document: Parted<T>, former?: Parted<T>,
): string {
  const { largest, reason } = bounds[collection] ?? usual
  const text = JSON.stringify(document.rest)
  // An unread history may fill the whole limit. If the document is not small, `textOf` throws, so that it is read.
  if (document.history && text.length > largest * (roomForMarks - 1)) textOf(document.history)
  if (Buffer.byteLength(text) + Buffer.byteLength(document.history?.text ?? '') <= largest) return text
  const sizeOf = (measured: Parted<T>) => Buffer.byteLength(JSON.stringify(whole(collection, measured)))
  const size = sizeOf(document)
  const growth = size - (former ? sizeOf(former) : 0)
  if (size <= largest || growth <= 0 || (growth <= mark && size <= largest * roomForMarks)) return text
  throw new Refusal(reason)
}
