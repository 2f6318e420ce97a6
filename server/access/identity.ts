import type { Caller } from '@/both/caller'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import type { Account } from '../database/documents'
import { visitor } from '../declare'
import { LiveQuery, query, type Query } from '../live/liveQuery'
import type { Services } from '../services'

/** Who is signed in on a connection. It follows the account and its record, so that a right that ends, ends at once. */
export class Identity {
  caller: Caller = visitor
  private live: LiveQuery[] = []
  private account?: Pick<Account, '_id' | 'logins' | 'roles'>
  private professional?: Pick<Professional, '_id' | 'subscriptionData'>
  private client?: Pick<Client, '_id' | 'subscriptionData'>

  constructor(
    private readonly services: Services,
    private readonly changed: () => void,
    private readonly settling: (work: Promise<void>) => void,
  ) {}

  /** The hash of the login that this connection uses. */
  login?: string

  async signIn(accountId: string, login: string): Promise<void> {
    this.forget()
    this.login = login
    await Promise.all([
      this.follow(query('accounts', { _id: accountId }, ['roles', 'logins']), (account?: typeof this.account) => {
        this.account = account
      }),
      this.follow(
        query('professionals', { userId: accountId }, ['subscriptionData.teamProfessional']),
        (professional?: typeof this.professional) => {
          this.professional = professional
        },
      ),
      this.follow(
        query('clients', { userId: accountId }, ['subscriptionData.professionalId', 'subscriptionData.collaboratorId']),
        (client?: typeof this.client) => {
          this.client = client
        },
      ),
    ])
    this.decide()
  }

  signOut(): void {
    this.forget()
    this.decide()
  }

  forget(): void {
    for (const live of this.live) live.close()
    this.live = []
    this.account = this.professional = this.client = this.login = undefined
  }

  private async follow<T>(followed: Query, keep: (document?: T) => void): Promise<void> {
    const { database, changes } = this.services
    const live: LiveQuery = new LiveQuery(followed, database, changes, {
      send: (text) => {
        keep(JSON.parse(text) as T)
        this.decide()
      },
      drop: () => {
        keep(undefined)
        this.decide()
      },
      settling: this.settling,
    })
    this.live.push(live)
    const [text] = await live.open()
    keep(text === undefined ? undefined : (JSON.parse(text) as T))
  }

  private decide(): void {
    const caller = this.current()
    if (JSON.stringify(caller) === JSON.stringify(this.caller)) return
    this.caller = caller
    this.changed()
  }

  private current(): Caller {
    const { account, professional, client } = this
    if (!account?.logins.some(({ hash }) => hash === this.login)) return visitor
    const accountId = account._id
    const role = (['professional', 'collaborator'] as const).find((trainerRole) => account.roles.includes(trainerRole))
    if (role && professional) {
      const teamId = role === 'professional' ? professional._id : professional.subscriptionData.teamProfessional
      if (teamId) return { kind: 'trainer', accountId, role, trainerId: professional._id, teamId }
    }
    if (account.roles.includes('client') && client) {
      const { professionalId, collaboratorId = [] } = client.subscriptionData
      return { kind: 'client', accountId, clientId: client._id, teamId: professionalId, trainerIds: collaboratorId }
    }
    return { kind: 'newcomer', accountId }
  }
}
