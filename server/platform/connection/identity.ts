import { type Caller, callerOf, visitor } from '@/both/platform/caller'
import type { Account } from '../database/documents/types'
import { expectNoTransaction } from '../database/openTransaction'
import { LiveQuery, type Query, query } from '../live/liveQuery'
import { isAlive } from '../logins'
import type { Services } from '../services'

interface IdentityListener {
  changed(): void
  /** Called while the account or record is read again. Answers wait for `work`. */
  settling(work: Promise<void>): void
  /** Called when the account or record cannot be read, so that the caller is unknown. */
  lost(): void
}

const accountOf = (_id: string) => query('accounts', { _id }, ['roles', 'logins'])
const trainerOf = (userId: string) => query('professionals', { userId }, ['subscriptionData.teamProfessional'])
const clientOf = (userId: string) => query('clients', { userId }, [
  'subscriptionData.professionalId', 'subscriptionData.collaboratorId', 'subscriptionData.isUninvited',
])

type Given<Asked extends (id: string) => Query> = NonNullable<ReturnType<Asked>['gives']>

/** The person signed in on a connection. Follows the account and its record, so that a lost right ends at once. */
export class Identity {
  caller: Caller = visitor
  private live: LiveQuery[] = []
  private account?: Given<typeof accountOf>
  private professional?: Given<typeof trainerOf>
  private client?: Given<typeof clientOf>
  /** Resolves when the record has been read. */
  private record?: Promise<void>
  /** The hash of the connection's login. It stays when the connection is closed, since pending calls still need it. */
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
      // A new account may get its role, and with it a record, while the page is open.
      this.settling(this.followRecord().then(() => this.decide()))
    })
    await followed.then(() => this.followRecord()).catch((error: unknown) => {
      this.forget()
      this.listener.lost()
      throw error
    })
    // The connection may have been closed meanwhile.
    if (this.closed) return this.forget()
    this.decide()
  }

  /** Returns the connection's login, while it is valid. */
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

  /** Follows the account's record, which exists as soon as the account has its role. */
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
    // A change during the reading is newer than what was read.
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
