import type { ServiceAddresses } from './services.ts'
import type { ReceiverName } from './telemetry.ts'

/**
 * What the window must know before its first frame. It travels inside the first document, so that no other
 * language or theme ever flashes up.
 */
export interface StartRecord {
  readonly appVersion: string
  readonly buildNumber: string
  readonly supportFolder: string
  readonly services?: ServiceAddresses
  /** Whom the person has named: for others nothing is collected. */
  readonly receivers?: readonly ReceiverName[]
  /** The window has just been lost again and again: it shows nothing of what was open. */
  readonly isCalm?: boolean
  /** The core is busy with what a damaged database still holds. */
  readonly isRescuing?: boolean
  /** The first run counts as done and every guide as seen, whatever is stored. */
  readonly skipsIntroductions?: boolean
  /** Texts of the small files as they were at the start; absent when there was none. */
  readonly files: {
    readonly language?: string
    readonly onboarding?: string
    readonly glassStyle?: string
  }
  /** Somebody wants to see an address: what was in front before can wait. */
  readonly opensAddress?: boolean
  /** What the core has stored; absent when the core was late or failed. */
  readonly themeMode?: string
  readonly reduceMotion?: boolean
  /** Spares the first window what every start asks for. Absent where somebody else might have read it. */
  readonly known?: KnownAtStart
}

export interface KnownAtStart {
  /** To the core's first calls, by their names. */
  readonly answers: Readonly<Record<string, string>>
  /** All small text files, by their names. */
  readonly texts: Readonly<Record<string, string>>
}

export const startRecordId = 'start-record'
/** Of the home of all pages, and of the first one's element, where the document brings them along. */
export const pageLayerId = 'page-layer'
export const firstViewId = 'first-view'
/** Of the text that the document begins with. */
export const lettersId = 'letters'
