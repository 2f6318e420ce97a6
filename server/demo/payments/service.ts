import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Books } from './standIn/books'
import { cardNotes, testCards } from './standIn/cards'
import { type StandIn, startStandIn } from './standIn/standIn'

/** Starts the payment service of the demonstration. Its data is stored beside the database, and kept as long. */
export async function startPaymentService(folder: string): Promise<StandIn> {
  const file = join(folder, 'payments.json')
  const standIn = await startStandIn(existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Books[]) : [])
  return {
    ...standIn,
    async close() {
      await standIn.close()
      writeFileSync(file, JSON.stringify(standIn.platform.accounts))
    },
  }
}

export const cardLines = (Object.keys(testCards) as (keyof typeof testCards)[])
  .map((kind) => `  ${testCards[kind].replace(/\d{4}/g, '$& ').padEnd(30)} ${cardNotes[kind]}`)
