import type { PressedKey } from './host_channels.ts'
import type { PullReport } from './two_finger_pull.ts'
import type { VexlanWebViewHitTestResult } from './web_view/page_signals.ts'
import type { WindowCommand } from './window_keys.ts'

/** `selected` is the text that is marked there, `picture` the address of the picture that a link shows. */
export type PressedPlace = VexlanWebViewHitTestResult & {
  readonly selected?: string
  readonly picture?: string
}

export interface WantedMenu {
  readonly place: PressedPlace
  readonly isByKey: boolean
  /** Where the person has pressed, or at a key the caret, the selection or what has the keyboard. */
  readonly screenX: number
  readonly screenY: number
  /** The same as parts of what is seen of the page. A frame of another site doesn't know it. */
  readonly seenAt?: { readonly x: number; readonly y: number } | undefined
}

/**
 * What our scripts tell of events inside a live page, by message name. They see it through the isolated world, so the
 * page can neither read nor forge a report. The engine states the frame.
 */
export interface PageReports {
  /** A click, touch or key in the frame's document; never which key. */
  readonly act: PersonAct
  readonly pointer: PointerReport
  /** A mouse begins to move in the frame's document, perhaps because it comes from elsewhere. */
  readonly pointerCame: null
  readonly wheel: WheelReport
  readonly key: KeyReport
  /** A key that the engine would have taken for our whole window. */
  readonly windowKey: WindowCommand
  /** A key that belongs to the field of the window to which the key before it has led. */
  readonly typedAhead: TypedKey
  /** A key that belongs to the tab to which the key before it has led. */
  readonly typedForTab: KeyForTab
  /** To another frame or to the window. */
  readonly keyboardLost: null
  /** The person goes on in this frame, or a script of the page has led there. */
  readonly keyboardUsed: null
  /** A finger has left the frame's document, in which something is marked. */
  readonly markedByFinger: null
  /** A film, or one of the buttons on it. Told until the browser has found those. */
  readonly mediaHasKeyboard: null
  /** Whether the list of a field is open, or its calendar. */
  readonly listOpen: boolean
  /** Whether the person is being asked how to print the frame. */
  readonly printing: boolean
  /** The key is down that makes the wheel mean the size of the page. */
  readonly zoomKey: null
  /** The wheel has turned with it, and the page has no use of its own for that. */
  readonly zoomWheel: { readonly isLarger: boolean }
  /** Two fingers on the page. */
  readonly pinch: Pinch
  /** Two fingers that draw down together; the page stays still meanwhile. */
  readonly pull: PullReport
  /** The window has got lower, and something in the page has the keyboard. */
  readonly lowered: null
  /** The frame has written itself anew, and keeps keys from us. */
  readonly keepsKeys: null
  /** Where the frame's document is scrolled to. */
  readonly scroll: { readonly x: number; readonly y: number }
  /** A push at an edge that moved nothing. */
  readonly overscroll: OverscrollReport
  /** Whether something was entered that would be lost with the frame, and whether only an assistant has entered it. */
  readonly formText: { readonly pending: boolean; readonly isOfAgent?: boolean }
  /** A password has just been entered, and probably sent. */
  readonly signingIn: null
  /** The person has done more in the frame's document than read it. Told once. */
  readonly workedIn: null
  /** What `documentState` answers has changed since it was last asked for. True when something was typed. */
  readonly stateChanged: boolean
  /** What `documentState` would answer, where anything was entered or has changed and the frame is about to be left. */
  readonly lastState: LastDocumentState
  /** What the page's site keeps for the tab alone, whenever it has changed; nothing when that is empty or too much. */
  readonly session: PageSession
  /** This frame is there. The person may have gone back to the page around it, when it had held a text. */
  readonly frameCame: null
  /** The frame is about to be left and its page is being asked; `held` follows. */
  readonly leaving: null
  /**
   * Whether the page wants the person to agree before the frame is left. One that is `asking` them by itself says
   * `free` or `refused` afterwards.
   */
  readonly held: 'free' | 'held' | 'asking' | 'refused'
  /** A link to another program. The engine would show an error page, so the navigation has been cancelled. */
  readonly externalLink: { readonly url: string; readonly userInitiated: boolean }
  /** The person opens this link beside the page. */
  readonly openedLink: string
  /** PDFs from the person's computer, for which the page has no use. */
  readonly droppedDocuments: null
  /** A menu is wanted on a link, or where nothing is; the engine's own stays away. */
  readonly contextMenu: WantedMenu
  readonly edgeColors: EdgeColors
  /** Of the main frame, whenever it changes. */
  readonly title: string
  /** The address of the page's icon, whenever it changes. */
  readonly icon: string
  /** Whether a part of the frame covers the whole screen. */
  readonly fullscreen: boolean
  /**
   * The frame is about to show another document, or to save one under `downloadName` (empty when the page has none).
   * The engine does not say whether a person wanted it.
   */
  readonly navigating: {
    readonly url: string
    readonly hasGesture: boolean
    readonly downloadName: string | null
  }
  /** The page prints itself, and without pictures of them the frames in this one would be empty on paper. */
  readonly framesLeftOut: null
  /** Where find in page has something to mark in the frame, whenever it changes. */
  readonly matches: MatchPlaces
  /** The page has got lower since the match was seen that the person has come to. */
  readonly matchLowered: null
  /** The frame is to show this part of itself, which it can't scroll to: a person sees only a piece of its viewport. */
  readonly sight: PageSight
}

/** `look`: a key that moves through the page, or means the browser. */
export type PersonAct = 'press' | 'key' | 'look'

/** How much farther two fingers are apart, and where they are, as parts of what is seen of the page. */
export interface Pinch {
  readonly factor: number
  readonly x: number
  readonly y: number
}

/** What is to be seen of a page, in the pixels of the screen. */
export interface PageSight {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface PinchedSight extends PageSight {
  readonly scale: number
}

/** Where the browser is about to bring a page; no address is the page itself, loaded anew. */
export interface Destination {
  readonly url?: string | undefined
  /** A step in the history, not a load. */
  readonly isStep: boolean
}

/** What the window enters into the dialog by which our script asks whether the page may be left. */
export type LeavingAnswer = 'leave' | 'stay'

/** In the pixels in which the frame is drawn. */
export interface MatchPlaces {
  readonly others: readonly MatchPiece[]
  readonly active: readonly MatchPiece[]
  /** The active match has just been asked for: what lies around the frame is to bring it into sight. */
  readonly isAskedFor: boolean
}

/** What the person has marked in sight: the match that begins there, or else the first one behind it. */
export interface SelectionAmongMatches {
  /** As many as there are matches where none is behind it. */
  readonly index: number
  readonly isMatch: boolean
}

/** A match that is broken over lines has several. */
export type MatchPiece = readonly [left: number, top: number, width: number, height: number]

/** In the frame's own pixels, and on the screen, where all frames share one origin. */
interface Place {
  readonly x: number
  readonly y: number
  readonly screenX: number
  readonly screenY: number
}

export interface PointerReport extends Place {
  /** Moves are reported while a button or finger is down. */
  readonly phase: 'down' | 'move' | 'up' | 'cancel'
  readonly pointer: 'mouse' | 'touch' | 'pen'
  /** Whether the engine scrolls with this finger. Otherwise the page has it to itself, be it for a map or a drawing. */
  readonly scrolls: boolean
  readonly id: number
  readonly buttons: number
  /** By the system's clock: the report may come long after it. */
  readonly atMs: number
}

/** Of a wheel that the page has no use of its own for, such as a map's. */
export interface WheelReport extends Place {
  readonly deltaX: number
  readonly deltaY: number
  /** Also set while two fingers pinch on a touchpad. */
  readonly ctrlKey: boolean
}

/** `isShortcut`: Control was down, or Command on a Mac. */
export interface TypedKey {
  readonly key: string
  readonly isShortcut: boolean
  /** By the system's clock. */
  readonly atMs: number
}

export interface KeyForTab extends PressedKey {
  /** By the system's clock. */
  readonly atMs: number
}

/** A key press that may be a shortcut. What a person types into the page is never reported. */
export interface KeyReport {
  readonly key: string
  readonly code: string
  readonly ctrlKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly metaKey: boolean
  readonly repeat: boolean
  /** The page has used it for something of its own. */
  readonly handled: boolean
}

interface OverscrollReport {
  readonly x: number
  readonly y: number
  readonly clampedX: boolean
  readonly clampedY: boolean
}

/** A field, told again in a new copy of the same page. What older versions have stored are texts without a kind. */
export interface FormField {
  readonly kind?: 'text' | 'tick' | 'choice' | 'editable' | 'files' | 'hidden'
  /** Its place among the document's fields. */
  readonly index: number
  readonly name: string
  readonly id: string
  /** Which of several with one name. */
  readonly option?: string
  /** What kind of field it is for a person, and what it is called there. */
  readonly looks?: string
  /** How the row of a list begins that it stands in. */
  readonly row?: string
  /** Its place among those that are alike in all this. */
  readonly place?: number
  /** No other has its name. */
  readonly isOnly?: boolean
  readonly value: string
  /** The same text with its form, where an editor may know one. */
  readonly html?: string
  /** What the chosen is called, where a page may know it only from a search or from the person. */
  readonly labels?: readonly string[]
  /** What the page itself had written into an element whose content is edited in place, or into one that nobody sees. */
  readonly before?: string
  /** The page shows something of its own in its place, such as an editor, and reads the field only when it sets that up. */
  readonly isCovered?: boolean
  /** The page has set it when the person picked something for a text, or it is that text. */
  readonly isPicked?: boolean
  /** Why the engine doesn't fill it in again after a step back; none where it does. */
  readonly leftOut?: 'readOnly' | 'always'
  /** The server has filled it in with what it was sent. Pages that hear of a choice may send their form. */
  readonly isAnswer?: boolean
  /** It was sent with the page's last form. */
  readonly isSent?: boolean
}

/** What a new copy of a document needs to stand where this one does. */
export interface DocumentState {
  readonly scrollPlaces: readonly ScrollPlace[]
  /** What was entered, and sent only if it still stands there. Passwords and the like are left out. */
  readonly fields: readonly FormField[]
}

export interface LastDocumentState extends DocumentState {
  /** Of the form that was sent last, which the page may be left with. */
  readonly sent: readonly FormField[]
}

/** Names and values in turn, as JSON. */
export interface PageSession {
  readonly items?: string | undefined
  readonly digest?: string | undefined
}

/** What a new copy of a document is given. */
export interface GivenDocumentState extends DocumentState {
  /** After a step through the history. What the engine could fill in again itself is left to it. */
  readonly isKnownToEngine?: boolean
}

export interface ScrollPlace {
  /** A selector of the element that scrolls; the document itself is its root element. */
  readonly path: string
  readonly x: number
  readonly y: number
  /** Of the document: what is read there. Above it, pictures and advertisements take another height each time. */
  readonly line?: ReadLine | undefined
}

export interface ReadLine {
  readonly path: string
  /** Its first words: a path can lead to something else by now. */
  readonly start: string
  /** Below the upper edge of what is seen. */
  readonly top: number
}

/** The colours at the top and bottom edge as 32-bit ARGB; null where there is none to tell, as over an image. */
export type EdgeColors = readonly [top: number | null, bottom: number | null]
