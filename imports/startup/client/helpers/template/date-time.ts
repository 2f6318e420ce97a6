import dayjs from 'dayjs'
import utc from 'dayjs/plugin/utc'
import { timeZone } from '@/client/platform/timeZone'
import type { Instant } from '@/collections/types'

/** Formats dates, times and durations for the screens. Importing this module makes dayjs speak Spanish everywhere. */

dayjs.extend(utc)
dayjs.locale({
  // Not 'es', so that other code which loads dayjs' own 'es' does not replace these names.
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

/** Milliseconds and ISO texts count as dates, too. A missing date means now. */
export type DateValue = Date | number | Instant | null | undefined

const write = (date: dayjs.Dayjs, pattern: string) => date.isValid() ? date.format(pattern) : ''
const inLocalTime = (pattern: string) => (date?: DateValue) => {
  // Read so that the text is rendered again when the device comes to another time zone.
  void timeZone.value
  return write(dayjs(date ?? undefined), pattern)
}
/** Formats dates that are stored at midnight UTC: they show the same day everywhere. */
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

/** Returns the sort key of a date column. A missing date sorts first. */
export const orderFormatDate = (date?: DateValue) => date ? inLocalTime('YYYYMMDD')(date) : ''

/** The payment service gives times in seconds. */
export const formatTextMonthFromTimestamp = (seconds: number) => formatTextMonth(seconds * 1000)
export const formatDateTimeFromTimestamp = (seconds: number) => formatDateTime(seconds * 1000)

export const getDurationString = (minutes: number) => `${Math.floor(minutes / 60)}h ${minutes % 60}min`

/** True if the date is before today. What expires today is not past. */
export const isPastDate = (date: DateValue, at?: DateValue) =>
  dayjs(date ?? undefined).isBefore(dayjs(at ?? undefined).startOf('day'))
