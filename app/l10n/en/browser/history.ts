import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const history: Texts['browser']['history'] = {
  footprint: 'Your browsing footprint',
  clear: 'Clear',
  today: 'Today',
  visits: ({ count }: { count: Argument }) => `${count} visits`,
  loadFailed: 'Failed to load history. Please try again later.',
  searchFailed: 'Failed to search history. Please try again later.',
  empty: 'Your browsing history will appear here.',
  search: 'Search history',
  delete: 'Delete history entry',
  clearAll: 'Clear history',
  clearConfirmTitle: 'Clear all history?',
  clearConfirmBody: 'This removes every browsing history entry from this device.',
  cancel: 'Cancel',
  loadMore: 'Load more',
  recentVisited: 'Recently Visited',
  todayMorning: 'This Morning',
  todayAfternoon: 'This Afternoon',
  yesterday: 'Yesterday',
  dayBeforeYesterday: 'Two Days Ago',
  weekdayMonday: 'Monday',
  weekdayTuesday: 'Tuesday',
  weekdayWednesday: 'Wednesday',
  weekdayThursday: 'Thursday',
  weekdayFriday: 'Friday',
  weekdaySaturday: 'Saturday',
  weekdaySunday: 'Sunday',
  date: ({ month, day }: { day: Argument; month: Argument }) => `${month}/${day}`,
  dateWithYear: ({ year, month, day }: { day: Argument; month: Argument; year: Argument }) =>
    `${year}/${month}/${day}`,
}
