import type { Program } from '@/collections/programs'
import { listed } from '../library'

/** The fields of a program in the library's list: all but its weeks. */
export const programInList = [...listed, 'description', 'weeksCounter', 'cover'] as const

/** A program as the list sends it to the page. `programById` sends the weeks. */
export type ProgramRow = Pick<Program, '_id' | typeof programInList[number]>

export const isWhole = (program: ProgramRow): program is Program => 'program' in program
