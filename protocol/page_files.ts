import { DownloadStartRequest } from './web_view/web_view.ts'
import { bool, int64, optional, record, text, type ValueOf } from './wire/wire.ts'

/** A file that a page wants to give, before any of it is saved. */
export const OfferedFile = record('OfferedFile', {
  request: DownloadStartRequest,
  /** Its server waits for the answer. What the page has made itself is lost when the page moves on meanwhile. */
  canWait: bool,
  /** It waits with a frame inside the page, and is lost with that. */
  isFramed: bool,
  /** A person has pressed "Download" in the engine's viewer, which shows the document in a frame. */
  isFromViewer: bool,
  /** The page itself wants it saved and not shown: its link says `download`. */
  isOnlyToSave: bool,
  /** A person has touched the page, or has asked for the file by its address. */
  isWanted: bool,
  /** Another number whenever the person has done something with the view. */
  wish: int64,
  /** Its address gives it again: it is no answer to a form. */
  isRepeatable: bool,
})
export type OfferedFile = ValueOf<typeof OfferedFile>

/** A file that the engine is saving. It grows under another name, and has its own once it is whole. */
export const SavedFile = record('SavedFile', {
  file: text,
  /** The engine's idea of a name. */
  name: text,
  /** -1 when nobody knows. */
  totalBytes: int64,
})
export type SavedFile = ValueOf<typeof SavedFile>

/** Of a file that the window has taken for itself. */
export const KeptFileProgress = record('KeptFileProgress', {
  file: text,
  receivedBytes: int64,
  /** -1 when nobody knows. */
  totalBytes: int64,
})
export type KeptFileProgress = ValueOf<typeof KeptFileProgress>

/** A whole file that the window reads in pieces, as a private content. */
export const OpenedFile = record('OpenedFile', { path: text, size: int64 })
export type OpenedFile = ValueOf<typeof OpenedFile>

/** A file that a tab shows by itself: a picture, a recording, a text. */
export const ShownFile = record('ShownFile', {
  request: DownloadStartRequest,
  /** The engine's own copy, as a kept file. */
  copy: optional(SavedFile),
  /** Its address gives it again: it is no answer to a form. */
  isRepeatable: bool,
  /** The document can't have itself saved. */
  isSandboxed: bool,
})
export type ShownFile = ValueOf<typeof ShownFile>
