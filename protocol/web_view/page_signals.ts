/*
 * Describes what a page view reports to its window: the target of a long press, a changed icon,
 * the end of the render process, console output and a download about to start. The download is the
 * one signal here paired with a response record; the others have no answer defined beside them.
 * Each type is derived from the constant of the same name, so the two cannot drift apart.
 */
import { bool, bytes, enumeration, int64, optional, printedRecord, text, type ValueOf } from '../wire/wire.ts'
import { RendererPriority } from './settings_choices.ts'
import { WebUri } from './url_request.ts'

export const HitTestType = enumeration('HitTestType', [
  'EDIT_TEXT_TYPE',
  'EMAIL_TYPE',
  'GEO_TYPE',
  'IMAGE_TYPE',
  'PHONE_TYPE',
  'SRC_ANCHOR_TYPE',
  'SRC_IMAGE_ANCHOR_TYPE',
  'UNKNOWN_TYPE',
])
export type HitTestType = ValueOf<typeof HitTestType>

/** What lies under a long press: for a link or an image, `extra` is its address. */
export const VexlanWebViewHitTestResult = printedRecord('VexlanWebViewHitTestResult', {
  extra: optional(text),
  type: optional(HitTestType),
})
export type VexlanWebViewHitTestResult = ValueOf<typeof VexlanWebViewHitTestResult>

export const FaviconChangedRequest = printedRecord('FaviconChangedRequest', {
  icon: optional(bytes),
  url: optional(WebUri),
})
export type FaviconChangedRequest = ValueOf<typeof FaviconChangedRequest>

/**
 * `didCrash` is required while the priority may be missing, so telling a crash from another exit
 * must rest on the first alone.
 */
export const RenderProcessGoneDetail = printedRecord('RenderProcessGoneDetail', {
  didCrash: bool,
  rendererPriorityAtExit: optional(RendererPriority),
})
export type RenderProcessGoneDetail = ValueOf<typeof RenderProcessGoneDetail>

export const ConsoleMessageLevel = enumeration('ConsoleMessageLevel', [
  'TIP',
  'LOG',
  'WARNING',
  'ERROR',
  'DEBUG',
])
export type ConsoleMessageLevel = ValueOf<typeof ConsoleMessageLevel>

export const ConsoleMessage = printedRecord('ConsoleMessage', {
  message: text,
  messageLevel: ConsoleMessageLevel,
})
export type ConsoleMessage = ValueOf<typeof ConsoleMessage>

/**
 * The address and the length are the required fields. An unknown length is therefore still a
 * number, -1, and has to be tested for before it enters a sum or a progress figure.
 */
export const DownloadStartRequest = printedRecord('DownloadStartRequest', {
  contentDisposition: optional(text),
  /** -1 when the server does not say. */
  contentLength: int64,
  mimeType: optional(text),
  sourceFilePath: optional(text),
  suggestedFilename: optional(text),
  textEncodingName: optional(text),
  url: WebUri,
  userAgent: optional(text),
})
export type DownloadStartRequest = ValueOf<typeof DownloadStartRequest>

/**
 * There is no value for going on: an answer that does not cancel leaves `action` undefined.
 */
export const DownloadStartResponseAction = enumeration('DownloadStartResponseAction', ['CANCEL'])
export type DownloadStartResponseAction = ValueOf<typeof DownloadStartResponseAction>

/** `handled` says that the window took the download over and the engine has nothing left to do. */
export const DownloadStartResponse = printedRecord('DownloadStartResponse', {
  action: optional(DownloadStartResponseAction),
  handled: bool,
  resultFilePath: optional(text),
})
export type DownloadStartResponse = ValueOf<typeof DownloadStartResponse>
