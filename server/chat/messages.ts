import { z } from 'zod'
import { bodies } from '@/both/chat/bodies'
import { flag, id, optional, text } from '@/server/platform/arguments'
import { forMembers } from '@/server/platform/bodies'

/** What people write and say to each other. */

const voiceNote = z.object({ type: z.literal('audio'), id, duration: z.string().regex(/^\d{2,3}:\d{2}$/) })

export const messageMethods = {
  addMessage: forMembers(
    [z.union([text(100_000), voiceNote]), id, optional(z.enum(['clients', 'team'])), optional(flag)],
    bodies.addMessage,
    { unordered: true },
  ),
}
