import type { CalendarOptions } from '@fullcalendar/vue3'
import spanish from '@fullcalendar/vue3/locales/es'

const weekdays = ['D', 'L', 'M', 'X', 'J', 'V', 'S']

const marks = (day: { isToday: boolean; isOther: boolean }) =>
  `${day.isToday ? 'is-today' : ''} ${day.isOther ? 'is-other' : ''}`

/** Options of all calendars. The library brings only the layout: calendarView.scss styles the classes named here. */
export const look: CalendarOptions = {
  locale: spanish,
  headerToolbar: false,
  fixedWeekCount: false,
  eventInteractive: true,
  eventDisplay: 'block',
  slotEventOverlap: false,
  eventMinHeight: 24,
  eventShortHeight: 32,
  // An event that ends soon after midnight does not count for the next day.
  nextDayThreshold: '06:00',
  scrollTime: '07:00',
  slotHeaderFormat: { hour: '2-digit', minute: '2-digit' },
  longPressDelay: 400,

  dayHeaderAlign: 'center',
  dayHeaderContent({ date, dow, inPopover, text, view }) {
    if (inPopover) return text
    return view.type === 'timeGridWeek' ? `${weekdays[dow]} ${date.getDate()}` : weekdays[dow]
  },
  dayHeaderClass: (day) => `calendar-weekday ${marks(day)}`,
  dayHeaderDividerClass: 'calendar-divider',
  dayRowClass: 'calendar-month-row calendar-lined',
  dayCellClass: (day) => `calendar-day calendar-lined ${marks(day)}`,
  dayCellTopClass: 'calendar-day-top',
  dayCellTopInnerClass: 'calendar-day-number',
  dayLaneClass: (day) => `calendar-day calendar-lined ${marks(day)}`,
  slotLaneClass: ({ isMinor }) => `calendar-lined ${isMinor ? 'is-minor' : ''}`,
  slotHeaderInnerClass: 'calendar-hour',
  slotHeaderDividerClass: 'calendar-divider',
  allDayHeaderInnerClass: 'calendar-hour',
  allDayDividerClass: 'calendar-divider',
  highlightClass: 'calendar-selection',
  eventClass: 'calendar-event',
  columnEventInnerClass: ({ isShort }) => `calendar-span ${isShort ? 'is-short' : ''}`,
  moreLinkContent: ({ num }) => `+${num}`,
  moreLinkHint: (num) => (num === 1 ? 'Mostrar 1 evento más' : `Mostrar ${num} eventos más`),
  moreLinkClass: 'calendar-more',
  popoverClass: 'calendar-popover',
  popoverCloseClass: 'btn-close',
}
