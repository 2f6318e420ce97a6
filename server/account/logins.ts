import { z } from 'zod'
import { notAllowed, Refusal } from '@/both/platform/caller'
import { containing, missing } from '@/both/platform/selector'
import { reachable } from '@/both/rights'
import { isPassword, longestPassword, passwordRule } from '@/both/rules'
import { now } from '@/collections/types'
import { followPayerEmail } from '@/server/payments/shared/payerEmail'
import { emailAddress, id, optional, text } from '@/server/platform/arguments'
import type { Account } from '@/server/platform/database/documents/types'
import { Duplicate, type ServerStore } from '@/server/platform/database/store'
import { method, publication } from '@/server/platform/declare'
import { limit } from '@/server/platform/limits/limits'
import { query } from '@/server/platform/live/liveQuery'
import { daysUnused, isAlive } from '@/server/platform/logins'
import { addressed, brandOfAccount, brandOfTeam } from '@/server/platform/mail/brand'
import { hashToken, newToken } from '@/server/platform/tokens'
import { expectPassword, forgive, tryPassword, wrongPassword } from './attempts'
import { moveAccount } from './email'
import { resetLetter } from './letters'
import { hashPassword } from './passwords'
import { emailKey, emailTaken, expectEmail } from './shared/addresses'
import { markConfirmed } from './shared/confirmation'
import { emailQuestions, lettersToStrangers } from './shared/limits'
import { newAccount } from './shared/newcomers'

/** By IP address. All members of a gym may sign up on its first evening, and some of them twice. */
const signUps = limit('sign-ups', {
  most: 600, per: 'hour', reason: 'Se han creado demasiadas cuentas desde tu conexión.',
})
const mostLogins = 20
const resetHours = 24
const resetPause = 60_000
const password = text(longestPassword)
/** A random text that a page stores for good. It identifies the device after a sign-out. */
const mark = optional(text(100))
const mostDevices = 20
const newPassword = password.refine(isPassword)

const accountOf = (db: ServerStore, email: string) => db.accounts.findOne({ emailKey: emailKey(email) })

/** Adds a device. Only the newest devices and the logins that were used last are kept: forgotten ones would pile up. */
const addDevice = (account: Account, given: string | undefined) => {
  if (!given) return
  const device = hashToken(given)
  account.devices = [...(account.devices ?? []).filter((known) => known !== device), device].slice(-mostDevices)
}

const addLogin = (account: Account, hash: string) => {
  const others = account.logins.filter(isAlive).sort((one, other) => daysUnused(other) - daysUnused(one))
  account.logins = [...others, { hash, createdAt: now() }].slice(-mostLogins)
}

/** Suggests another address, since a client may want to open a studio too. */
const haveOneAlready = `${emailTaken} Inicia sesión, o regístrate con otro email.`

export const loginMethods = {
  /** Creates an account without signing it in. It gets its role with the record that the same page creates next. */
  userSignup: method('anyone', [emailAddress, password], async (context, email, chosen) => {
    const { db, connection, limits } = context
    if (!isPassword(chosen)) throw new Refusal(passwordRule)
    expectEmail(email)
    limits.count(signUps(connection.address))
    const known = await accountOf(db, email)
    if (known?.roles.length) throw new Refusal(haveOneAlready)
    // A sign-up that was interrupted can be continued with its password.
    if (known) {
      if (!(await tryPassword(context, known.emailKey, known, chosen))) throw new Refusal(haveOneAlready)
      connection.signedUp = known
      return
    }
    const account = await newAccount(connection, email, chosen)
    try {
      connection.signedUp = await db.accounts.insert(account)
    } catch (error) {
      throw error instanceof Duplicate ? new Refusal(haveOneAlready) : error
    }
  }, { anew: true }),

  login: method('anyone', [emailAddress, password, mark], async (context, email, given, device) => {
    const { db, connection } = context
    const account = await accountOf(db, email)
    const isRight = await tryPassword(context, emailKey(email), account, given, device)
    if (!isRight || !account) throw new Refusal(wrongLogin)
    const token = newToken()
    await db.accounts.update(account._id, (stored) => {
      // The password may have been changed in the meantime, since hashing takes long.
      if (stored.password !== account.password) throw new Refusal(wrongLogin)
      addLogin(stored, hashToken(token))
      addDevice(stored, device)
    })
    await context.commit()
    await connection.identity.signIn(account._id, hashToken(token))
    return { accountId: account._id, token }
  }, { anew: true }),

  /** Signs in with the login that the page has stored. Returns whether it is still valid. */
  resume: method('anyone', [id, text(100)], async ({ db, connection }, accountId, token) => {
    await connection.identity.signIn(accountId, hashToken(token))
    const login = connection.identity.ownLogin()
    // Only once a day, which is exact enough, and saves a write for nearly all pages that reconnect.
    if (login && daysUnused(login) >= 1) {
      await db.accounts.update(accountId, ({ logins }) => {
        for (const stored of logins) if (stored.hash === login.hash) stored.usedAt = now()
      })
    }
    return login !== undefined
  }, { anew: true }),

  logout: method('anyone', [], async ({ db, caller, connection }) => {
    const { login } = connection.identity
    connection.identity.signOut()
    if (caller.kind === 'visitor') return
    await db.accounts.update(caller.accountId, (account) => {
      account.logins = account.logins.filter(({ hash }) => hash !== login)
    })
  }, { anew: true }),

  /** Ends a login after a sign-out without a connection. Its device has kept only this hash. */
  endLogin: method('anyone', [id, text(100)], async ({ db }, accountId, hash) => {
    await db.accounts.update(accountId, (account) => {
      account.logins = account.logins.filter((login) => login.hash !== hash)
    })
  }, { anew: true }),

  /** Changes the password, and ends all other logins of the account. */
  changePassword: method('account', [password, newPassword], async (context, current, chosen) => {
    const { db, connection } = context
    const account = await expectPassword(context, current)
    const hashed = await hashPassword(chosen)
    await db.accounts.update(account._id, (stored) => {
      if (stored.password !== account.password) throw wrongPassword()
      stored.password = hashed
      stored.logins = stored.logins.filter(({ hash }) => hash === connection.identity.login)
      delete stored.reset
    })
  }, { fleeting: true }),

  sendResetPwdEmail: method('anyone', [emailAddress], async (context, email) => {
    const { db, mail, settings, limits, connection } = context
    limits.count(emailQuestions(connection.address), lettersToStrangers(connection.address))
    const account = (await accountOf(db, email)) ?? (await db.accounts.findOne({ formerEmail: emailKey(email) }))
    if (!account?.email) throw new Refusal('No hay ninguna cuenta con este email.')
    // A new address that nobody has confirmed may be a stranger's.
    const to = account.formerEmail ?? account.email
    const expires = Date.now() + resetHours * 3_600_000
    const token = newToken()
    // Stored before the mail is sent, so that only one of many concurrent requests sends one.
    await db.accounts.update(account._id, (stored) => {
      // Compared both ways: a time far ahead comes from a clock that was wrong, and must not block new requests.
      if (stored.reset && Math.abs(Date.parse(stored.reset.expiresAt) - expires) < resetPause) {
        throw new Refusal('Te acabamos de enviar un email. Espera un minuto antes de pedir otro.')
      }
      stored.reset = { hash: hashToken(token), expiresAt: new Date(expires).toISOString() }
    })
    const undo = () => db.accounts.update(account._id, (stored) => {
      if (stored.reset?.hash === hashToken(token)) stored.reset = account.reset
    })
    await context.commit({ undo })
    const path = `/restablecer-contraseña/${account._id}.${token}?${addressed(to)}`
    const link = new URL(path, settings.ROOT_URL).href
    const brand = await (account.isUnconfirmed ? brandOfTeam(context) : brandOfAccount(context, account._id))
    await mail.send({ to, ...resetLetter(brand, link, resetHours) })
  }),

  /** Sets a new password with the link of a mail, which works once, and ends all logins. */
  resetPassword: method('anyone', [text(200), newPassword, mark], async (context, link, chosen, device) => {
    const { db } = context
    const [accountId = '', token = ''] = link.split('.')
    const isOpen = (account?: Account) => account?.reset?.hash === hashToken(token) && account.reset.expiresAt > now()
    if (!isOpen(await db.accounts.get(accountId))) throw new Refusal(deadLink)
    const hashed = await hashPassword(chosen)
    const changed = await moveAccount(context, accountId, (account) => {
      if (!isOpen(account)) throw new Refusal(deadLink)
      account.password = hashed
      account.logins = []
      addDevice(account, device)
      delete account.reset
      // The link was mailed to the address that was confirmed last, so its reader owns that one.
      const { formerEmail } = account
      if (formerEmail) Object.assign(account, { email: formerEmail, emailKey: formerEmail })
      markConfirmed(account)
    })
    if (!changed) return
    forgive(context, changed.emailKey)
    await followPayerEmail(context, changed._id)
  }),

  /** Stores the push id of the device, which gets notices for as long as its login lasts. Browsers have none. */
  addPlayerId: method('anyone', [z.object({ playerId: optional(text(100)) })], async (context, { playerId }) => {
    const { db, caller, connection } = context
    if (caller.kind === 'visitor' || !playerId) return
    const { login: present } = connection.identity
    // The person who was signed in on this device before no longer is, even if that sign-out has never arrived.
    await db.accounts.updateAll({ logins: containing({ player: playerId }) }, ({ logins }) => {
      for (const login of logins) if (login.player === playerId && login.hash !== present) delete login.player
    })
    await db.accounts.update(caller.accountId, ({ logins }) => {
      const own = logins.find(({ hash }) => hash === present)
      if (own) own.player = playerId
    })
  }),

  /** Notes which browser and which version of the page somebody uses, and in which time zone. */
  registerActivityInApp: method(
    'account',
    [id, text(1000), text(50), text(100)],
    async ({ db, caller }, accountId, userAgent, appVersion, timeZone) => {
      if (accountId !== caller.accountId) throw notAllowed()
      const at = now()
      await db.accounts.update(accountId, (account) => {
        account.lastActivity = { at, userAgent, appVersion, timeZone }
      })
      if (caller.kind !== 'trainer') return
      const known = (await db.professionals.get(caller.trainerId, ['subscriptionData']))?.subscriptionData
      // Counted once a day: only the support chat gets the number, and the query goes through all clients.
      const numberOfClients = (known?.lastActivity ?? '') > at.slice(0, 10)
        ? known?.numberOfClients
        : await db.clients.count({ ...reachable(caller), 'subscriptionData.archived': missing })
      await db.professionals.update(caller.trainerId, ({ subscriptionData }) => {
        Object.assign(subscriptionData, { lastActivity: at, numberOfClients })
      })
    },
    { anew: true },
  ),
}

const wrongLogin = 'Email o contraseña incorrectos'
const deadLink = 'Este enlace ya no es válido. Solicita uno nuevo.'

export const loginPublications = {
  /** The caller's own account: who is signed in, and with which roles. */
  account: publication('account', [], ({ caller }) => [
    query('accounts', { _id: caller.accountId }, ['email', 'isUnconfirmed', 'roles']),
  ]),
}
