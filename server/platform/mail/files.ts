import { readdir, readFile, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { oneOf } from '@/both/platform/selector'
import type { Job } from '../jobs'
import type { Services } from '../services'

/** Deletes old mails that became files, for lack of a mail server. Their names begin with the time of writing. */

const keptFor = 7 * 24 * 60 * 60_000

export const sweepMails: Job = {
  at: '50 3 * * *',
  catchUpHours: 24,
  run: (services, due) =>
    removeFiles(services, (path) => Number.parseInt(basename(path)) < due.getTime() - keptFor),
}

/** Deletes all mails to these addresses, written to files or waiting, since nothing of a deleted person may stay. */
export async function removeMailsTo(
  services: Pick<Services, 'db' | 'settings'>, addresses: (string | undefined)[],
): Promise<void> {
  const receivers = new Set(addresses.map((address) => address?.toLowerCase()))
  const waiting = await services.db.mails.find({}, ['letter.to'])
  const his = waiting.filter(({ letter }) => receivers.has(letter.to.toLowerCase()))
  await services.db.mails.removeAll({ _id: oneOf(his.map(({ _id }) => _id)) })
  await removeFiles(services, async (path) => {
    const [, receiver] = /^To:\s+(\S+)\s*$/im.exec(await readFile(path, 'utf8')) ?? []
    return receivers.has(receiver?.toLowerCase())
  })
}

async function removeFiles(
  { settings }: Pick<Services, 'settings'>,
  isDue: (path: string) => boolean | Promise<boolean>,
): Promise<void> {
  const folder = join(settings.DATA_DIR, 'mail')
  const names = await readdir(folder).catch(() => [])
  for (const path of names.map((name) => join(folder, name))) if (await isDue(path)) await rm(path, { force: true })
}
