import { bool, int64, list, optional, printedRecord, text, type ValueOf } from '../wire/wire.ts'
import { WebUri } from './url_request.ts'

export const WebHistoryItem = printedRecord('WebHistoryItem', {
  entryId: optional(int64),
  /** Its place in the list, from the oldest. */
  index: optional(int64),
  /** Steps from the entry shown: negative ones lie behind it. */
  offset: optional(int64),
  originalUrl: optional(WebUri),
  title: optional(text),
  url: optional(WebUri),
})
export type WebHistoryItem = ValueOf<typeof WebHistoryItem>

export const WebHistory = printedRecord('WebHistory', {
  currentIndex: optional(int64),
  list: optional(list(WebHistoryItem)),
})
export type WebHistory = ValueOf<typeof WebHistory>

export const VisitedHistoryUpdate = printedRecord('VisitedHistoryUpdate', {
  history: WebHistory,
  didReplaceEntry: optional(bool),
})
export type VisitedHistoryUpdate = ValueOf<typeof VisitedHistoryUpdate>
