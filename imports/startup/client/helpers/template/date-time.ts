import dayjs from 'dayjs'
import utc from 'dayjs/plugin/utc'
import { timeZone } from '@/client/platform/timeZone'
import type { Instant } from '@/collections/types'

/** How screens write dates, times and durations. Loading this module makes dayjs speak Spanish everywhere. */

dayjs.extend(utc)
dayjs.locale({
  // A name of its own: whoever loads dayjs' own 'es' cannot replace these names.
  name: 'es-korvana',
  weekStart: 1,
  months: [
    'Enero',
    'Febrero',
    'Marzo',
    'Abril',
    'Mayo',
    'Junio',
    'Julio',
    'Agosto',
    'Septiembre',
    'Octubre',
    'Noviembre',
    'Diciembre',
  ],
  monthsShort: ['Ene', 'Feb', 'Mar', 'Abr', 'May', 'Jun', 'Jul', 'Ago', 'Sep', 'Oct', 'Nov', 'Dic'],
  weekdays: ['Domingo', 'Lunes', 'Martes', 'Miercoles', 'Jueves', 'Viernes', 'Sabado'],
  weekdaysShort: ['Dom.', 'Lun.', 'Mar.', 'Mier.', 'Jue.', 'Vier.', 'Sab.'],
  weekdaysMin: ['Do', 'Lu', 'Ma', 'Mi', 'Ju', 'Vi', 'Sa'],
  formats: {},
  relativeTime: {},
})

/** A count of milliseconds and an ISO text are as good as a date; a missing date means now. */
export type DateValue = Date | number | Instant | null | undefined

const write = (date: dayjs.Dayjs, pattern: string) => date.isValid() ? date.format(pattern) : ''
const inLocalTime = (pattern: string) => (date?: DateValue) => {
  // Whatever shows it follows the device to another zone.
  void timeZone.value
  return write(dayjs(date ?? undefined), pattern)
}
/** For dates stored at midnight UTC: they show their own day everywhere. */
const inUtc = (pattern: string) => (date?: DateValue) => write(dayjs.utc(date ?? undefined), pattern)

export const formatDate = inUtc('DD-MM-YYYY')
export const formatLocalDate = inLocalTime('DD-MM-YYYY')
export const formatDate3 = inLocalTime('DD/MM/YYYY')
export const formatDate4 = inLocalTime('DD/MM')
export const formatDateTime = inLocalTime('DD-MM-YYYY HH:mm')
export const formatHour = inLocalTime('HH:mm')
export const formatDay = inLocalTime('D')
export const formatTextMonth = inLocalTime('DD MMMM')
export const formatShortMonth = inLocalTime('DD MMM')
export const formatTextMonthWithTime = inLocalTime('DD MMMM HH:mm')
export const formatTextOnlyMonth = inLocalTime('MMMM')
export const formatTextMonthYear = inUtc('DD MMMM YYYY')
export const formatLocalTextMonthYear = inLocalTime('DD MMMM YYYY')
export const formatTextMonth2 = inLocalTime('dddd D MMMM')
export const formatDateFullString = inLocalTime('dddd D MMMM YYYY')

/** Sort key of a date column; a missing date sorts first. */
export const orderFormatDate = (date?: DateValue) => date ? inLocalTime('YYYYMMDD')(date) : ''

/** The payment service counts in seconds. */
export const formatTextMonthFromTimestamp = (seconds: number) => formatTextMonth(seconds * 1000)
export const formatDateTimeFromTimestamp = (seconds: number) => formatDateTime(seconds * 1000)

export const getDurationString = (minutes: number) => `${Math.floor(minutes / 60)}h ${minutes % 60}min`

/** Whether the date lies before today: what expires today is not past. */
export const isPastDate = (date: DateValue, at?: DateValue) =>
  dayjs(date ?? undefined).isBefore(dayjs(at ?? undefined).startOf('day'))
