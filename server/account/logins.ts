import { z } from 'zod'
import { Refusal } from '@/both/caller'
import { isPassword, passwordRule } from '@/both/rules'
import { now } from '@/collections/types'
import { emailAddress, id, optional, text } from '@/server/platform/arguments'
import type { Account } from '@/server/platform/database/documents'
import { newId, type ServerStore, Taken } from '@/server/platform/database/store'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { brandOfAccount } from '@/server/platform/mail/brand'
import { hashToken, newToken } from '@/server/platform/tokens'
import { Attempts } from './attempts'
import { resetLetter } from './letters'
import { hashPassword, isPasswordOf } from './passwords'

const attempts = new Attempts()
const mostLogins = 20
const resetHours = 24
const resetPause = 60_000
const password = text(200)
const newPassword = password.refine(isPassword)

const emailKey = (email: string) => email.trim().toLowerCase()
const accountOf = (db: ServerStore, email: string) => db.accounts.findOne({ emailKey: emailKey(email) })

/** Keeps the newest logins, so that forgotten devices do not pile up. */
const addLogin = (account: Account, hash: string) => {
  account.logins = [...account.logins, { hash, createdAt: now() }].slice(-mostLogins)
}

export const loginMethods = {
  /** Creates an account without signing it in; its role comes with the record that the same page creates next. */
  userSignup: method('anyone', [emailAddress, password], async ({ db, connection }, email, chosen) => {
    if (!isPassword(chosen)) throw new Refusal(passwordRule)
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(email.trim())) throw new Refusal('Email no válido')
    const known = await accountOf(db, email)
    // A sign-up that broke off can be taken up again by whoever knows its password.
    if (known && !known.roles.length) {
      attempts.begin(known.emailKey, connection.address)
      if (!(await isPasswordOf(known.password, chosen))) throw new Refusal('Ya existe una cuenta con este email.')
      attempts.succeeded(known.emailKey, connection.address)
      connection.signedUp = known._id
      return
    }
    const account: Account = {
      _id: newId(),
      email: email.trim(),
      emailKey: emailKey(email),
      password: await hashPassword(chosen),
      roles: [],
      createdAt: now(),
      logins: [],
    }
    try {
      connection.signedUp = (await db.accounts.insert(account))._id
    } catch (error) {
      if (error instanceof Taken) throw new Refusal('Ya existe una cuenta con este email.')
      throw error
    }
  }),

  login: method('anyone', [emailAddress, password], async ({ db, connection }, email, given) => {
    const key = emailKey(email)
    attempts.begin(key, connection.address)
    const account = await accountOf(db, email)
    if (!(await isPasswordOf(account?.password, given)) || !account) throw new Refusal('Email o contraseña incorrectos')
    attempts.succeeded(key, connection.address)
    const token = newToken()
    await db.accounts.update(account._id, (stored) => addLogin(stored, hashToken(token)))
    await connection.identity.signIn(account._id, hashToken(token))
    return { accountId: account._id, token }
  }),

  /** Signs in with the login that the page has kept; says whether it still holds. */
  resume: method('anyone', [id, text(100)], async ({ connection }, accountId, token) => {
    await connection.identity.signIn(accountId, hashToken(token))
    return connection.identity.caller.kind !== 'visitor'
  }),

  logout: method('anyone', [], async ({ db, caller, connection }) => {
    const { login } = connection.identity
    connection.identity.signOut()
    if (caller.kind === 'visitor') return
    await db.accounts.update(caller.accountId, (account) => {
      account.logins = account.logins.filter(({ hash }) => hash !== login)
    })
  }),

  /** Ends every other login of the account. */
  changePassword: method('account', [password, newPassword], async ({ db, caller, connection }, current, chosen) => {
    const account = await db.accounts.get(caller.accountId)
    if (!account) return
    attempts.begin(account.emailKey, connection.address)
    if (!(await isPasswordOf(account.password, current))) throw new Refusal('La contraseña actual no es correcta')
    attempts.succeeded(account.emailKey, connection.address)
    const hashed = await hashPassword(chosen)
    await db.accounts.update(account._id, (stored) => {
      stored.password = hashed
      stored.logins = stored.logins.filter(({ hash }) => hash === connection.identity.login)
      delete stored.reset
    })
  }),

  sendResetPwdEmail: method('anyone', [emailAddress], async (context, email) => {
    const { db, mail, settings } = context
    const account = await accountOf(db, email)
    if (!account) throw new Refusal('No hay ninguna cuenta con este email.')
    const expires = Date.now() + resetHours * 3_600_000
    if (account.reset && Date.parse(account.reset.expiresAt) > expires - resetPause) {
      throw new Refusal('Te acabamos de enviar un email. Espera un minuto antes de pedir otro.')
    }
    const token = newToken()
    const path = `/restablecer-contraseña/${account._id}.${token}?email=${encodeURIComponent(account.email)}`
    const link = new URL(path, settings.ROOT_URL).href
    await mail.send({ to: account.email, ...resetLetter(await brandOfAccount(context, account._id), link, resetHours) })
    await db.accounts.update(account._id, (stored) => {
      stored.reset = { hash: hashToken(token), expiresAt: new Date(expires).toISOString() }
    })
  }),

  /** Sets a new password with the link of a mail, once, and ends every login. */
  resetPassword: method('anyone', [text(200), newPassword], async ({ db }, link, chosen) => {
    const [accountId = '', token = ''] = link.split('.')
    const isOpen = (account?: Account) => account?.reset?.hash === hashToken(token) && account.reset.expiresAt > now()
    if (!isOpen(await db.accounts.get(accountId))) throw new Refusal(deadLink)
    const hashed = await hashPassword(chosen)
    await db.accounts.update(accountId, (account) => {
      if (!isOpen(account)) throw new Refusal(deadLink)
      account.password = hashed
      account.logins = []
      delete account.reset
    })
  }),

  /** The push id of the device; the browser has none. It rings for as long as the login lasts. */
  addPlayerId: method('anyone', [z.object({ playerId: optional(text(100)) })], async (context, { playerId }) => {
    const { db, caller, connection } = context
    if (caller.kind === 'visitor' || !playerId) return
    await db.accounts.update(caller.accountId, ({ logins }) => {
      const own = logins.find(({ hash }) => hash === connection.identity.login)
      if (own) own.player = playerId
    })
  }),

  /** Reports who is using which version of the page, and where the day begins for him. */
  registerActivityInApp: method(
    'account',
    [id, text(1000), text(50), text(100)],
    async ({ db, caller }, accountId, userAgent, appVersion, timeZone) => {
      if (accountId !== caller.accountId) throw new Refusal('No tienes permiso para hacer esto.')
      const at = now()
      await db.accounts.update(accountId, (account) => {
        account.lastActivity = { at, userAgent, appVersion, timeZone }
      })
      if (caller.kind !== 'trainer') return
      await db.professionals.update(caller.trainerId, ({ subscriptionData }) => {
        subscriptionData.lastActivity = at
      })
    },
  ),
}

const deadLink = 'Este enlace ya no es válido. Solicita uno nuevo.'

export const loginPublications = {
  /** The caller's own account: who is signed in, and with which roles. */
  account: publication('account', [], ({ caller }) => [
    query('accounts', { _id: caller.accountId }, ['email', 'roles']),
  ]),
}
