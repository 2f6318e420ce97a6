import { z } from 'zod'
import { text } from '@/server/platform/arguments'
import type { Services } from '@/server/platform/services'

/**
 * Signed sign-up links, which give new clients their tags and the collaborator who has shared the link. Tags decide
 * what clients see and book, so tags that somebody has written into an address are not applied.
 */

type Signing = Pick<Services, 'secretKey'>

export const linkTags = z.array(text(100)).max(50)

const purpose = 'tags of new clients'
const signedText = (teamId: string, tags: string[], trainerId?: string | null) =>
  JSON.stringify([teamId, ...tags, ...trainerId ? [{ trainerId }] : []])

/** Returns the query of a sign-up link with these tags and this collaborator, and its signature. */
export function tagQuery({ secretKey }: Signing, teamId: string, tags: string[], trainerId?: string): string {
  const signature = secretKey.sign(purpose, signedText(teamId, tags, trainerId))
  const said = [...tags.map((tag) => ['tags[]', tag]), ...trainerId ? [['trainer', trainerId]] : []]
  return String(new URLSearchParams([...said, ['signature', signature]]))
}

export const areSigned = (
  { secretKey }: Signing, teamId: string, tags: string[], signature = '', trainerId?: string | null,
): boolean => secretKey.isSigned(purpose, signedText(teamId, tags, trainerId), signature)
