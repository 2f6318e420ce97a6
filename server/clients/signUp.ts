import { z } from 'zod'
import type { SubscriptionPlan } from '@/collections/payments'
import { now } from '@/collections/types'
import { emailKey, expectEmail } from '@/server/account/shared/addresses'
import { emailQuestions } from '@/server/account/shared/limits'
import { giveRole, newcomer } from '@/server/account/shared/newcomers'
import { emailAddress, id, optional, readFrom, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { limit } from '@/server/platform/limits/limits'
import { enrol, expectFreePlace, ownerOf, signUpAnswers } from './shared/enrolment'
import { tellOfLeads } from './shared/leads'
import { insertRecentTask } from './shared/recentTasks'
import { areSigned, linkTags, tagQuery } from './shared/signUpTags'
import { hasFreePlace } from './shared/teamClients'

/** Methods by which visitors become clients without paying, and the links that lead them there. */

const newLeads = limit('leads', {
  most: 300, per: 'hour', reason: 'Se han enviado demasiadas solicitudes desde tu conexión.',
})

export const clientSignUpMethods = {
  /**
   * Returns true if a visitor can sign up with the address, or continue a sign-up that was broken off. For an account
   * that has begun to pay it returns `paying`, and the page continues with the payment.
   */
  checkEmailNotExist: method('anyone', [emailAddress], async ({ db, limits, connection }, email) => {
    limits.count(emailQuestions(connection.address))
    const account = await db.accounts.findOne({ emailKey: emailKey(email) })
    return account?.isPaying ? 'paying' : !account?.roles.length
  }),

  /**
   * True if the trainer has a free place, or one is reserved for this address: somebody who was paying for the last
   * place may begin again after a reload.
   */
  checkVacancies: method('anyone', [id, optional(emailAddress)], async (context, professionalId, email) => {
    const { db, limits, connection } = context
    if (await hasFreePlace(context, await ownerOf(context, professionalId))) return true
    if (!email) return false
    limits.count(emailQuestions(connection.address))
    const payer = await db.accounts.findOne({ emailKey: emailKey(email), isPaying: true }, [])
    return !!payer && (await db.orders.count({ teamId: professionalId, openFor: payer._id })) > 0
  }),

  /** Stores a visitor for whom the trainer had no place, and tells the trainer once. The page promises an answer. */
  saveLead: method(
    'anyone',
    [emailAddress, text(100), text(100), id, optional(readFrom<SubscriptionPlan>()(z.object({ id: text(100) })))],
    async (context, email, first, surname, professionalId, chosen) => {
      const address = expectEmail(email)
      context.limits.count(newLeads(context.connection.address))
      const { leads } = context.db
      const owner = await ownerOf(context, professionalId)
      const plan = owner.paymentsData?.products?.find((product) => product.id === chosen?.id)
      const lead = { email: address, name: first, surname, professionalId, plan, createdAt: now() }
      const known = await leads.findOne({ professionalId, email: lead.email })
      const isNews = !known || known.plan?.id !== plan?.id
      const news = isNews && { isUntold: true as const }
      if (known) await leads.update(known._id, (stored) => void Object.assign(stored, lead, news))
      else await leads.insert({ ...lead, ...news })
      if (isNews) tellOfLeads(context, owner._id)
    },
  ),

  /** Signs a sign-up link, which gives new clients these tags, and assigns them to a collaborator who shares it. */
  signTags: method('trainer', [linkTags], (context, tags) => {
    const { role, teamId, trainerId } = context.caller
    return tagQuery(context, teamId, tags, role === 'collaborator' ? trainerId : undefined)
  }, { fleeting: true }),

  /**
   * Makes the account that this page has just signed up a client of the trainer, if there is a free place. Older links
   * have no signature. They still work, but their tags are only shown to the trainer.
   */
  createClient: method(
    'anyone',
    [signUpAnswers, id, optional(linkTags), optional(text(100)), optional(id)],
    async (context, answers, professionalId, given, signature, sharedBy) => {
      const tags = given ?? []
      const account = await newcomer(context)
      const owner = await ownerOf(context, professionalId)
      await context.lock(`places ${owner._id}`)
      await expectFreePlace(context, owner)
      await giveRole(context, account, 'client')
      const isSigned = areSigned(context, owner._id, tags, signature, sharedBy)
      const client = await enrol(context, account, owner, answers, isSigned ? { tags, sharedBy } : undefined)
      const named = isSigned ? [] : tags.filter((tag) => owner.clientTags?.includes(tag))
      if (named.length) await insertRecentTask(context, client, false, 'askedTags', named.join(', '))
    },
  ),
}
