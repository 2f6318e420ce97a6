import { isRunning } from '@/both/payments/renewal'
import { fullName, teamOf } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { containing, oneOf, type Selector } from '@/both/platform/selector'
import type { Client } from '@/collections/clients'
import { type FileCollectionName, fileCollectionNames } from '@/collections/files'
import type { LibraryItem } from '@/collections/library'
import type { Order } from '@/collections/orders'
import type { Professional } from '@/collections/professionals'
import type { Document } from '@/collections/types'
import { libraries } from './account/libraries'
import { unknownPassword } from './account/passwords'
import { deleteCollaborator } from './account/removal'
import { emailKey } from './account/shared/addresses'
import { deleteClient } from './clients/archive'
import { farewellLetter } from './clients/letters'
import { forgetCards, settleCardSubscription } from './payments/shared/leaving'
import { batchesOf } from './platform/database/batches'
import type { ServerCollection } from './platform/database/documents/types'
import type { ServerStored } from './platform/database/store'
import type { Callers } from './platform/declare'
import { removeFiles } from './platform/files/folder'
import { possibleIds } from './platform/files/sweep'
import { inGroups } from './platform/groups'
import { brandOfTeam } from './platform/mail/brand'
import { removeMailsTo } from './platform/mail/files'
import { keepMail } from './platform/mail/waiting'
import type { Services } from './platform/services'
import { transaction, type TransactionContext } from './platform/transaction'

/** Deletion by the operator, of people whom nobody else can or does delete. An owner is deleted with the studio. */

interface Deletion {
  /** Lines that tell the operator what will be deleted. */
  about: string[]
  /** Deletes everything. If it fails, another run deletes the rest. */
  run(): Promise<unknown>
}

const clientsOf = (teamId: string): Selector<Client> => ({ 'subscriptionData.professionalId': teamId })
const membersOf = (teamId: string): Selector<Professional> => ({ 'subscriptionData.teamProfessional': teamId })

/** Prepares the deletion of the person who signs in with this address, if there is one. */
export async function deletionOf(services: Services, email: string): Promise<Deletion | undefined> {
  const { db } = services
  const account = await db.accounts.findOne({ emailKey: emailKey(email) })
  if (!account) return undefined
  const userId = account._id
  const client = await db.clients.findOne({ userId })
  const trainer = await db.professionals.findOne({ userId })
  const owner = await db.professionals.get(client?.subscriptionData.professionalId ?? (trainer ? teamOf(trainer) : ''))
  if (!owner) {
    return {
      about: ['Una cuenta que no terminó de registrarse'],
      run: async () => {
        await expectNoOrder(services, { accountId: userId })
        await db.accounts.remove(userId)
      },
    }
  }
  const studio = fullName(owner)
  if (client) {
    const subscriptions = subscriptionsOf(services, [client], owner)
    return {
      about: [`${fullName(client)}, cliente de ${studio}, con todo lo suyo`, ...subscriptions],
      run: () => removeClient(services, owner, client._id),
    }
  }
  if (trainer && trainer._id !== owner._id) {
    return {
      about: [`${fullName(trainer)}, del equipo de ${studio}. Lo que ha hecho para él se queda`],
      run: () => removeMember(services, owner, trainer._id),
    }
  }
  const clients = await db.clients.find(clientsOf(owner._id), ['subscriptionData'])
  const members = await db.professionals.count(membersOf(owner._id))
  return {
    about: [
      `${studio} con todo su estudio: clientes, ${clients.length}; colaboradores, ${members}`,
      ...subscriptionsOf(services, clients, owner),
    ],
    run: () => removeStudio(services, owner),
  }
}

/**
 * Returns lines about running subscriptions. They end with their clients, unless the payment account has shut Korvana
 * out. Refuses if the settings for that are missing: the deletion would stop after everybody was signed out.
 */
function subscriptionsOf(
  { settings }: Services, clients: Pick<Client, 'subscriptionData'>[], owner: Professional,
): string[] {
  const running = clients.filter(isCharged).map(({ subscriptionData }) => subscriptionData.stripeSubscription)
  if (!running.length) return []
  if (isReached(owner) && !settings.STRIPE_SECRET_KEY) throw new Refusal(needsSettings)
  return [isReached(owner)
    ? `Suscripciones que se cancelan ahora: ${running.length}`
    : `Cancela tú en Stripe, donde Korvana ya no llega, las suscripciones ${running.join(', ')}`]
}

const needsSettings = 'No se ha borrado nada: hay suscripciones en marcha, y para cancelarlas faltan los ajustes '
  + 'STRIPE_… Repite la orden con los mismos ajustes que Korvana.'

const isCharged = ({ subscriptionData }: Pick<Client, 'subscriptionData'>) =>
  !!subscriptionData.stripeSubscription && isRunning(subscriptionData)

const isReached = ({ paymentsData }: Professional) => !!paymentsData?.stripe_user_id

/** Runs `work` with the rights of the owner. */
function asOwner(
  services: Services, { _id, userId }: Professional,
  work: (context: TransactionContext & { caller: Callers['owner'] }) => Promise<void>,
): Promise<void> {
  const caller = { kind: 'trainer', role: 'professional', accountId: userId, trainerId: _id, teamId: _id } as const
  return transaction(services, (context) => work(Object.assign({}, context, { caller })))
}

async function removeClient(services: Services, owner: Professional, clientId: string): Promise<void> {
  await services.db.clients.update(clientId, ({ subscriptionData }) => {
    subscriptionData.archived = true
    if (!isReached(owner)) subscriptionData.status = 'canceled'
  })
  await asOwner(services, owner, (context) => deleteClient(context, clientId))
}

const removeMember = (services: Services, owner: Professional, memberId: string) =>
  asOwner(services, owner, async (context) => {
    await context.db.clients.updateAll({ 'subscriptionData.collaboratorId': containing(memberId) }, (client) => {
      const { subscriptionData } = client
      subscriptionData.collaboratorId = subscriptionData.collaboratorId?.filter((each) => each !== memberId)
    })
    await deleteCollaborator(context, memberId)
  })

/** Deletes a studio, with all its clients at once: one by one, two thousand would take ten minutes. */
async function removeStudio(services: Services, owner: Professional): Promise<void> {
  const { db, settings } = services
  const { _id: team, userId } = owner
  // Lets nobody join any more, and refuses while somebody is still paying.
  await db.professionals.update(team, (closed) => {
    closed.paymentsData = { ...closed.paymentsData, maxActiveClients: 0 }
  })
  await expectNoOrder(services, { teamId: team })
  // Signs everybody out, so that they write nothing more, and buy no plan that would outlast their account.
  const staff = [owner, ...await db.professionals.find(membersOf(team), ['userId'])]
  const insiders = [...staff, ...await db.clients.find(clientsOf(team), ['userId'])]
  for (const group of inGroups(insiders, 500)) {
    await db.accounts.updateAll({ _id: oneOf(group.map((person) => person.userId)) }, (account) => {
      Object.assign(account, { logins: [], password: unknownPassword() })
    })
  }
  await expectNoOrder(services, { teamId: team })
  const clients = await db.clients.find(clientsOf(team), ['userId', 'subscriptionData'])
  const buyers = clients.filter(({ subscriptionData: plan }) => plan.stripeSubscription || plan.stripeCustomer)
  for (const { _id } of isReached(owner) ? buyers : []) {
    const client = await db.clients.get(_id)
    if (client) {
      await transaction(services, async (context) => {
        await settleCardSubscription(context, client)
        await forgetCards(context, client)
      })
    }
  }

  const theirs = { _id: oneOf(clients.map((client) => client.userId)) }
  const accounts = await db.accounts.find(theirs, ['email', 'isUnconfirmed'])
  // Without the logo, which is deleted before anybody reads the mail.
  const letter = farewellLetter({ ...await brandOfTeam(services, team), logo: undefined }, settings.SUPPORT_EMAIL)
  await unsignCatalogue(services, staff.map(({ _id }) => _id))
  await removeDocumentsWith(services, new Set([...staff, ...clients].flatMap((person) => [person._id, person.userId])))
  await removeMailsTo(services, accounts.map(({ email }) => email))
  // Stores the mails before the accounts are deleted, so that after a failure another run still knows the addresses.
  const confirmed = accounts.filter(({ isUnconfirmed }) => !isUnconfirmed)
  await Promise.all(confirmed.map(({ email }) => keepMail(services, { to: email, ...letter })))
  const members = staff.slice(1)
  await removeAll(db.accounts, [...clients, ...members].map((person) => person.userId))
  await removeAll(db.clients, clients.map(({ _id }) => _id))
  await removeAll(db.professionals, members.map(({ _id }) => _id))
  await transaction(services, async (context) => {
    await context.db.professionals.remove(team)
    await context.db.accounts.remove(userId)
  })
}

/** Refuses while somebody is paying, who would get nothing for it. */
async function expectNoOrder({ db }: Services, whose: Selector<Order>): Promise<void> {
  if (await db.orders.count({ ...whose, state: 'open' })) {
    throw new Refusal('Hay un pago en curso. Vuelve a intentarlo cuando Korvana lleve unos minutos en marcha.')
  }
}

async function removeAll(collection: Pick<ServerStored<Document>, 'removeAll'>, ids: string[]): Promise<void> {
  for (const group of inGroups(ids, 500)) await collection.removeAll({ _id: oneOf(group) })
}

/** Collections that `removeDocumentsWith` keeps. People are deleted last. Orders stay by law; paid ones name nobody. */
const spared: readonly string[] = ['accounts', 'clients', 'professionals', 'orders']

/** Removes the authors' names from the shared catalogue. Their items stay, since every studio uses them. */
async function unsignCatalogue({ db }: Services, authors: string[]): Promise<void> {
  for (const library of libraries) {
    const items: Pick<ServerStored<Document & Partial<LibraryItem>>, 'updateAll'> = db[library]
    await items.updateAll({ public: true, owner: oneOf(authors) }, (item) => {
      Object.assign(item, { owner: undefined, team: undefined, ownerName: 'Korvana' })
    })
  }
}

const ofCatalogue = `CASE WHEN doc @> '{"public": true}' THEN doc::text ELSE '' END`
const ofStudios = `CASE WHEN doc @> '{"public": true}' THEN '' ELSE doc::text END`
const isLibrary = (name: string) => libraries.some((library) => library === name)

const wholeTexts = /(?<=")[\w-]{16,}(?=")/g

/**
 * Deletes all documents that contain one of the ids, in whatever field, so that no new field can be forgotten. An id
 * inside a link counts only in mails: elsewhere, somebody of another studio may have written the link.
 */
async function removeDocumentsWith(services: Services, ids: Set<string>): Promise<void> {
  const shared = new Set([services.settings.LOGO_DEFAULT_ID])
  for (const library of libraries) {
    for await (const batch of batchesOf<string>(services, library, ofCatalogue)) {
      for (const { found } of batch) for (const word of found.match(possibleIds) ?? []) shared.add(word)
    }
  }
  for (const name of Object.keys(services.db) as ServerCollection[]) {
    if (spared.includes(name)) continue
    const naming = name === 'mails' ? possibleIds : wholeTexts
    for await (const batch of batchesOf<string>(services, name, isLibrary(name) ? ofStudios : 'doc::text')) {
      const theirs = batch.filter(({ found }) => found.match(naming)?.some((word) => ids.has(word))).map(({ id }) => id)
      // An unfinished upload has bytes too, but no record of its file yet.
      const files = name === 'uploads' ? 'Images' : name
      if (isOfFiles(files)) await removeFiles(services, files, theirs.filter((id) => !shared.has(id)))
      if (!isOfFiles(name)) await removeAll(services.db[name], theirs)
    }
  }
}

const isOfFiles = (name: string): name is FileCollectionName => fileCollectionNames.some((each) => each === name)
