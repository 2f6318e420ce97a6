import { z } from 'zod'
import { text } from '@/server/platform/arguments'
import type { Services } from '@/server/platform/services'

/**
 * Tags that a sign-up link gives to new clients. What they see and book hangs on their tags, so those of an address
 * that somebody has written himself count for nothing.
 */

type Signing = Pick<Services, 'secretKey'>

export const linkTags = z.array(text(100)).max(50)

const purpose = 'tags of new clients'
const signedText = (teamId: string, tags: string[]) => JSON.stringify([teamId, ...tags])

/** What the address of the sign-up says of these tags. */
export function tagQuery({ secretKey }: Signing, teamId: string, tags: string[]): string {
  const signature = secretKey.sign(purpose, signedText(teamId, tags))
  return String(new URLSearchParams([...tags.map((tag) => ['tags[]', tag]), ['signature', signature]]))
}

export const areSigned = ({ secretKey }: Signing, teamId: string, tags: string[], signature = ''): boolean =>
  secretKey.isSigned(purpose, signedText(teamId, tags), signature)
