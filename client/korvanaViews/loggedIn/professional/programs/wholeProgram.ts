import { isWhole } from '@/both/programs/rows'
import { Programs } from '@/client/platform/collections'
import type { Program } from '@/collections/programs'

/** Lists leave out the weeks of their programs. This gives one with them, once `programById` has brought it. */
export function wholeProgram(id: string | undefined): Program | undefined {
  const program = Programs.get(id)
  return program && isWhole(program) ? program : undefined
}
