import { type Caller, callerOf, visitor } from '@/both/platform/caller'
import type { Account } from '../database/documents/types'
import { expectNoTransaction } from '../database/openTransaction'
import { LiveQuery, type Query, query } from '../live/liveQuery'
import { isAlive } from '../logins'
import type { Services } from '../services'

interface IdentityListener {
  changed(): void
  /** The records are being read again; answers wait for it. */
  settling(work: Promise<void>): void
  /** The records cannot be read, so nobody knows any more who it is. */
  lost(): void
}

const accountOf = (_id: string) => query('accounts', { _id }, ['roles', 'logins'])
const trainerOf = (userId: string) => query('professionals', { userId }, ['subscriptionData.teamProfessional'])
const clientOf = (userId: string) => query('clients', { userId }, [
  'subscriptionData.professionalId', 'subscriptionData.collaboratorId', 'subscriptionData.isUninvited',
])

type Given<Asked extends (id: string) => Query> = NonNullable<ReturnType<Asked>['gives']>

/** Who is signed in on a connection. It follows the account and its record, so that a right that ends, ends at once. */
export class Identity {
  caller: Caller = visitor
  private live: LiveQuery[] = []
  private account?: Given<typeof accountOf>
  private professional?: Given<typeof trainerOf>
  private client?: Given<typeof clientOf>
  /** It is there once the record has been read. */
  private record?: Promise<void>
  /** The hash of the login that this connection uses. What it has begun needs that after its end, too. */
  login?: string
  private closed = false

  constructor(
    private readonly services: Services,
    private readonly listener: IdentityListener,
  ) {}

  async signIn(accountId: string, login: string): Promise<void> {
    expectNoTransaction('signIn')
    this.forget()
    this.login = login
    const followed = this.follow(accountOf(accountId), (account) => {
      this.account = account
      // The sign-up of a newcomer may end while the page is open.
      this.settling(this.followRecord().then(() => this.decide()))
    })
    await followed.then(() => this.followRecord()).catch((error: unknown) => {
      this.forget()
      this.listener.lost()
      throw error
    })
    // The page may have gone in the meantime.
    if (this.closed) return this.forget()
    this.decide()
  }

  /** The login that this connection uses, as long as it holds. */
  ownLogin(): Account['logins'][number] | undefined {
    return this.account?.logins.find((login) => login.hash === this.login && isAlive(login))
  }

  signOut(): void {
    this.login = undefined
    this.forget()
    this.decide()
  }

  close(): void {
    this.closed = true
    this.forget()
  }

  private forget(): void {
    for (const live of this.live) live.close()
    this.live = []
    this.account = this.professional = this.client = this.record = undefined
  }

  /** An account gets its one role together with its record. */
  private async followRecord(): Promise<void> {
    const { _id = '', roles: [role] = [] } = this.account ?? {}
    if (!role) return
    await (this.record ??= role === 'client'
      ? this.follow(clientOf(_id), (client) => void (this.client = client))
      : this.follow(trainerOf(_id), (professional) => void (this.professional = professional)))
  }

  private settling(work: Promise<void>): void {
    this.listener.settling(work.catch(() => this.listener.lost()))
  }

  private async follow<T>(followed: Query<T>, keep: (document?: T) => void): Promise<void> {
    const { database, changes } = this.services
    let hasChanged = false
    const change = (document?: T) => {
      hasChanged = true
      keep(document)
      this.decide()
    }
    const live = new LiveQuery(followed, database, changes, {
      send: (text) => change(JSON.parse(text) as T),
      drop: () => change(),
      settling: (work) => this.settling(work),
    })
    this.live.push(live)
    const [text] = await live.open()
    // What has changed while it was being read is newer.
    if (!hasChanged && text !== undefined) keep(JSON.parse(text) as T)
  }

  private decide(): void {
    const caller = this.current()
    if (JSON.stringify(caller) === JSON.stringify(this.caller)) return
    this.caller = caller
    this.listener.changed()
  }

  private current(): Caller {
    const { account, professional, client } = this
    return account && this.ownLogin() ? callerOf(account, { professional, client }) : visitor
  }
}
