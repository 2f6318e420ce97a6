import type { Program } from '@/collections/programs'
import { listed } from '../library'

/** What the library's list gives of a program: all but its weeks. */
export const programInList = [...listed, 'description', 'weeksCounter', 'cover'] as const

/** A program as a page has it from the list. `programById` brings the rest. */
export type ProgramRow = Pick<Program, '_id' | typeof programInList[number]>

export const isWhole = (program: ProgramRow): program is Program => 'program' in program
