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

/** By IP address: a gym's members may all come on its first evening, and some of them twice. */
const signUps = limit('sign-ups', {
  most: 600, per: 'hour', reason: 'Se han creado demasiadas cuentas desde tu conexión.',
})
const mostLogins = 20
const resetHours = 24
const resetPause = 60_000
const password = text(longestPassword)
/** A random text that a page keeps for good, by which its device is known again after a sign-out. */
const mark = optional(text(100))
const mostDevices = 20
const newPassword = password.refine(isPassword)

const accountOf = (db: ServerStore, email: string) => db.accounts.findOne({ emailKey: emailKey(email) })

/** Keeps the newest devices, and the logins that were used last, so that forgotten ones do not pile up. */
const addDevice = (account: Account, given: string | undefined) => {
  if (!given) return
  const device = hashToken(given)
  account.devices = [...(account.devices ?? []).filter((known) => known !== device), device].slice(-mostDevices)
}

const addLogin = (account: Account, hash: string) => {
  const others = account.logins.filter(isAlive).sort((one, other) => daysUnused(other) - daysUnused(one))
  account.logins = [...others, { hash, createdAt: now() }].slice(-mostLogins)
}

/** A client may want a studio of her own. */
const haveOneAlready = `${emailTaken} Inicia sesión, o regístrate con otro email.`

export const loginMethods = {
  /** Creates an account without signing it in; its role comes with the record that the same page creates next. */
  userSignup: method('anyone', [emailAddress, password], async (context, email, chosen) => {
    const { db, connection, limits } = context
    if (!isPassword(chosen)) throw new Refusal(passwordRule)
    expectEmail(email)
    limits.count(signUps(connection.address))
    const known = await accountOf(db, email)
    if (known?.roles.length) throw new Refusal(haveOneAlready)
    // A sign-up that broke off can be taken up again by whoever knows its password.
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
      // Hashing takes long enough for the password to change meanwhile.
      if (stored.password !== account.password) throw new Refusal(wrongLogin)
      addLogin(stored, hashToken(token))
      addDevice(stored, device)
    })
    await context.commit()
    await connection.identity.signIn(account._id, hashToken(token))
    return { accountId: account._id, token }
  }, { anew: true }),

  /** Signs in with the login that the page has kept; says whether it still holds. */
  resume: method('anyone', [id, text(100)], async ({ db, connection }, accountId, token) => {
    await connection.identity.signIn(accountId, hashToken(token))
    const login = connection.identity.ownLogin()
    // Once a day is exact enough, and spares nearly all pages that come back a write.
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

  /** Ends a login that was left without a connection: its device has kept no more of it than this. */
  endLogin: method('anyone', [id, text(100)], async ({ db }, accountId, hash) => {
    await db.accounts.update(accountId, (account) => {
      account.logins = account.logins.filter((login) => login.hash !== hash)
    })
  }, { anew: true }),

  /** Ends every other login of the account. */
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
    // Stored before the mail goes: of many who ask at once, one is the first.
    await db.accounts.update(account._id, (stored) => {
      // One of the future is from a clock that was ahead.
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

  /** Sets a new password with the link of a mail, once, and ends every login. */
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
      // The link has come to the address that was confirmed last, and shows whose that is.
      const { formerEmail } = account
      if (formerEmail) Object.assign(account, { email: formerEmail, emailKey: formerEmail })
      markConfirmed(account)
    })
    if (!changed) return
    forgive(context, changed.emailKey)
    await followPayerEmail(context, changed._id)
  }),

  /** The push id of the device; the browser has none. It rings for as long as the login lasts. */
  addPlayerId: method('anyone', [z.object({ playerId: optional(text(100)) })], async (context, { playerId }) => {
    const { db, caller, connection } = context
    if (caller.kind === 'visitor' || !playerId) return
    const { login: present } = connection.identity
    // Whoever was signed in on this device before no longer is, though his sign-out may never have arrived.
    await db.accounts.updateAll({ logins: containing({ player: playerId }) }, ({ logins }) => {
      for (const login of logins) if (login.player === playerId && login.hash !== present) delete login.player
    })
    await db.accounts.update(caller.accountId, ({ logins }) => {
      const own = logins.find(({ hash }) => hash === present)
      if (own) own.player = playerId
    })
  }),

  /** Reports who is using which version of the page, and where the day begins for him. */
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
      // Only the support chat is told it: once a day is exact enough, and spares the other pages a look at all clients.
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
