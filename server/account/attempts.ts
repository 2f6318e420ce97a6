import { Turns } from '@/server/platform/database/turns'
import type { Context } from '@/server/platform/declare'
import { limit } from '@/server/platform/limits'
import { isPasswordOf } from './passwords'

/** Slows down whoever guesses passwords. No limit is by account alone: a stranger could lock its owner out with it. */

const reason = 'Demasiados intentos.'
const inAMinute = limit('passwords of an account in a minute', { most: 5, per: 'minute', reason })
const inADay = limit('passwords of an account in a day', { most: 30, per: 'day', reason })
const onAnyAccount = limit('passwords', { most: 60, per: 'hour', reason })

/** The tries of one address wait for each other: many at once neither pass the limits nor hold up other people. */
const turns = new Turns()

type Trying = Pick<Context, 'limits' | 'connection'>

const onAccount = ({ connection }: Trying, emailKey: string) =>
  [inAMinute, inADay].map((failures) => failures(`${emailKey} ${connection.address}`))

/** Whether the password is the stored one. Only wrong ones count. */
export function tryPassword(
  context: Trying,
  emailKey: string,
  stored: string | undefined,
  password: string,
): Promise<boolean> {
  const { limits, connection } = context
  const failure = [...onAccount(context, emailKey), onAnyAccount(connection.address)]
  return turns.run([connection.address], async () => {
    limits.check(...failure)
    const isRight = await isPasswordOf(stored, password)
    if (isRight) forgive(context, emailKey)
    else limits.count(...failure)
    return isRight
  })
}

/** Whoever has shown that the account is his starts afresh. */
export const forgive = (context: Trying, emailKey: string) => context.limits.forget(...onAccount(context, emailKey))
