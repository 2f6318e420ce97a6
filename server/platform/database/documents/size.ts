import { Refusal } from '@/both/platform/caller'
import type { Document } from '@/collections/types'
import { type Parted, textOf, whole } from './history'
import type { ServerCollection } from './types'

/** No document grows without end. The bounds are several times what the most diligent trainer or client writes. */

const megabyte = 1024 * 1024

const usual = { largest: 2 * megabyte, reason: 'Es demasiado grande para guardarlo. Acórtalo o divídelo.' }
const bounds: { [K in ServerCollection]?: typeof usual } = {
  clients: {
    largest: 4 * megabyte,
    reason: 'Esta ficha está llena. Elimina registros o planes antiguos para guardar más.',
  },
  programs: { largest: 7 * megabyte, reason: 'Este programa es demasiado grande. Divídelo en varios.' },
}

/**
 * A full document has some room left for marks and dates: a client who has filled their record can still be archived.
 */
export const mark = 100
const roomForMarks = 1.25

/** The document as it is stored beside its history, unless both have outgrown its bound. It may always shrink. */
export function boundedText<T extends Document>(
  collection: ServerCollection, document: Parted<T>, former?: Parted<T>,
): string {
  const { largest, reason } = bounds[collection] ?? usual
  const text = JSON.stringify(document.rest)
  // A history that nobody has read may fill the bound by itself: beside it only the room for marks is certain.
  if (document.history && text.length > largest * (roomForMarks - 1)) textOf(document.history)
  if (Buffer.byteLength(text) + Buffer.byteLength(document.history?.text ?? '') <= largest) return text
  const sizeOf = (measured: Parted<T>) => Buffer.byteLength(JSON.stringify(whole(collection, measured)))
  const size = sizeOf(document)
  const growth = size - (former ? sizeOf(former) : 0)
  if (size <= largest || growth <= 0 || (growth <= mark && size <= largest * roomForMarks)) return text
  throw new Refusal(reason)
}
