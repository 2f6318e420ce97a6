import { z } from 'zod'
import { text } from '@/server/platform/arguments'
import type { Services } from '@/server/platform/services'

/**
 * What a sign-up link gives to new clients: their tags, and the collaborator who has shared it. What they see and book
 * hangs on their tags, so what somebody has written into an address himself counts for nothing.
 */

type Signing = Pick<Services, 'secretKey'>

export const linkTags = z.array(text(100)).max(50)

const purpose = 'tags of new clients'
const signedText = (teamId: string, tags: string[], trainerId?: string | null) =>
  JSON.stringify([teamId, ...tags, ...trainerId ? [{ trainerId }] : []])

/** What the address of the sign-up says of these tags, and of the collaborator. */
export function tagQuery({ secretKey }: Signing, teamId: string, tags: string[], trainerId?: string): string {
  const signature = secretKey.sign(purpose, signedText(teamId, tags, trainerId))
  const said = [...tags.map((tag) => ['tags[]', tag]), ...trainerId ? [['trainer', trainerId]] : []]
  return String(new URLSearchParams([...said, ['signature', signature]]))
}

export const areSigned = (
  { secretKey }: Signing, teamId: string, tags: string[], signature = '', trainerId?: string | null,
): boolean => secretKey.isSigned(purpose, signedText(teamId, tags, trainerId), signature)
