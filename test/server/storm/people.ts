import type { Login } from '@/client/platform/connection/serverConnection'
import type { Server } from '@/server/server'
import { memberPassword, testMember } from '../support'
import { longAgo } from '../team'
import type { Person } from './act'

/** A trainer and her team, who all work with the same clients. */
const cast = [
  ['Laura', 'owner'], ['Diego', 'collaborator'], ['Eva', 'collaborator'], ['Marta', 'client'], ['Nuria', 'client'],
] as const satisfies [string, Person['part']][]

/** Creates these people, with a login for each of their two devices. */
export async function hire(server: Server): Promise<(Person & { logins: Login[] })[]> {
  const hired: (Person & { logins: Login[] })[] = []
  const idOf = (which: Person['part']) => hired.find(({ part }) => part === which)?.id
  for (const [name, part] of cast) {
    const record = {
      owner: {},
      collaborator: { subscriptionData: { teamProfessional: idOf('owner') } },
      client: {
        evolution: { height: '170', metrics: [] },
        subscriptionData: {
          professionalId: idOf('owner'), collaboratorId: [idOf('collaborator')], status: 'activeGuest',
          compliance: { day: 100, week: 100, month: 100 },
        },
        createdAt: longAgo,
      },
    }[part]
    const member = await testMember(server, part === 'owner' ? 'professional' : part, name, record)
    const signIn = () => member.signIn(member.email, memberPassword)
    const logins = [await signIn(), await signIn()]
    member.close()
    hired.push({ name, part, id: member.id, accountId: member.accountId, logins })
  }
  return hired
}
