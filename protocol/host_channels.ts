import type { AskedInAppView, ReportOfInAppView } from './in_app_view.ts'
import { LogRecord } from './log/log_record.ts'
import { OpenedFile } from './page_files.ts'
import { HttpAuthResponse } from './page_views.ts'
import {
  bool,
  bytes,
  channelMethods,
  float64,
  int32,
  int64,
  json,
  list,
  optional,
  record,
  text,
} from './wire/wire.ts'

/** The named channels between the window and the platform that hosts it. */
const channel = (name: string) => channelMethods(`net.vexlan.browser/${name}`)

const heroSnapshotName = { key: text, isDark: bool }

const systemUiMethod = channel('system_ui')
export const systemUi = { setFullscreen: systemUiMethod('setFullscreen', { takes: bool }) }

const customTabsMethod = channel('custom_tabs')
const askedInAppView = json<AskedInAppView>('AskedInAppView')
/** Pages that other programs want to show over the workspace. */
export const inAppViews = {
  /** The one that waits for the window, if there is one. */
  request: customTabsMethod('request', { gives: optional(askedInAppView) }),
  /** From the host to the window: one more, in place of the one before. */
  onRequest: customTabsMethod('onRequest', { takes: askedInAppView }),
  report: customTabsMethod('report', { takes: json<ReportOfInAppView>('InAppViewReport') }),
}

const proxySignInMethod = channel('proxy_sign_in')
/** A proxy holds back what the browser itself asks for. */
export const proxySignIn = {
  /** From the host to the window. */
  onNeeded: proxySignInMethod('onNeeded', {
    takes: record('ProxyQuestion', { proxy: text, isWrong: bool }),
  }),
  isNeeded: proxySignInMethod('isNeeded', { takes: text, gives: bool }),
  /** Whether one stands before this address. */
  isOnWayTo: proxySignInMethod('isOnWayTo', { takes: text, gives: bool }),
  /** Whether that one has let somebody in for a password. */
  isDoneFor: proxySignInMethod('isDoneFor', { takes: text, gives: bool }),
  /** For what a page loads. */
  find: proxySignInMethod('find', {
    takes: record('HeldByProxy', { host: text, port: int32, refused: optional(HttpAuthResponse) }),
    gives: optional(HttpAuthResponse),
  }),
  /** None when the person does not want to. */
  answer: proxySignInMethod('answer', {
    takes: record('ProxyAnswer', { proxy: text, login: optional(HttpAuthResponse) }),
  }),
}

const heroSnapshotsMethod = channel('hero_snapshots')
/** Pictures of our own pages: each stands for its page on the card that it opens out of. */
export const heroSnapshots = {
  /** Answers where the window can read a picture of itself as it looks now, once. */
  take: heroSnapshotsMethod('take', { gives: text }),
  /** Answers where the window can read it from now on. */
  keep: heroSnapshotsMethod('keep', {
    takes: record('HeroSnapshot', { ...heroSnapshotName, picture: bytes }),
    gives: text,
  }),
  find: heroSnapshotsMethod('find', {
    takes: record('HeroSnapshotName', heroSnapshotName),
    gives: optional(text),
  }),
  /** Removes all whose key has this id in it. */
  forget: heroSnapshotsMethod('forget', { takes: text }),
}

export interface PressedKey {
  readonly key: string
  readonly code: string
  readonly keyCode: number
  readonly shiftKey: boolean
}

const windowKeysMethod = channel('window_keys')
export const windowKeys = {
  /** From now on the reserved keys come to the host before any page has them, also before one that hangs. */
  reserve: windowKeysMethod('reserve'),
  /** The same for the other keys, while a list of a page is open. */
  takeKeysOfList: windowKeysMethod('takeKeysOfList', { takes: bool }),
  /** From the host to the window: the command of a key that the window has not seen. */
  onCommand: windowKeysMethod('onCommand', { takes: text }),
  /** Gives our window its own size again, and answers how much larger or smaller it was. */
  unscale: windowKeysMethod('unscale', { gives: float64 }),
  /** Presses a key again that was pressed while the keyboard was on its way to a page. */
  resend: windowKeysMethod('resend', { takes: json<PressedKey>('PressedKey') }),
}

const windowPressesMethod = channel('window_presses')
export const windowPresses = {
  /** Presses once more what something of ours lay over: in our window or in a page. */
  resend: windowPressesMethod('resend', {
    takes: record('WindowPress', { x: float64, y: float64, isTouch: bool }),
  }),
}

const closingWindowMethod = channel('closing_window')
export const closingWindow = {
  /** From the host to the window: it was to close, has asked to stay, and is still there. */
  onKept: closingWindowMethod('onKept'),
  /** Ends the browser without any further question. */
  close: closingWindowMethod('close'),
  /** After an error nothing stands in it any more: it has to load again. */
  loadAgain: closingWindowMethod('loadAgain'),
}

const intentMethod = channel('intent')
export const intent = {
  takeInitialUrl: intentMethod('takeInitialUrl', { gives: optional(text) }),
  /** From the host to the window. */
  onUrlReceived: intentMethod('onUrlReceived', { takes: optional(text) }),
  openDefaultBrowserSettings: intentMethod('openDefaultBrowserSettings'),
}

const deviceIdentityMethod = channel('device_identity')
export const deviceIdentity = {
  /** Answers the identity that the device keeps: the seed when it had none. */
  seedIdentityIfAbsent: deviceIdentityMethod('seedIdentityIfAbsent', {
    takes: record('Seed', { seed: text }),
    gives: optional(text),
  }),
  /** What other devices call this one. */
  getReadableDeviceInfo: deviceIdentityMethod('getReadableDeviceInfo', {
    gives: record('ReadableDeviceInfo', { name: text }),
  }),
}

/** Small texts in the support folder, named with their ending. */
const supportFilesMethod = channel('support_files')
export const supportFiles = {
  read: supportFilesMethod('read', { takes: text, gives: optional(text) }),
  write: supportFilesMethod('write', { takes: record('SupportFile', { name: text, text }) }),
}

/** The person's own pictures for the start page. */
const startPageImagesMethod = channel('start_page_images')
export const startPageImages = {
  /** Adds to a new picture. Nobody sees it before its last piece is there. */
  write: startPageImagesMethod('write', {
    takes: record('StartPageImagePiece', { name: text, piece: bytes, isLast: bool }),
  }),
  /** Where the window can read it; none when it is gone. */
  offer: startPageImagesMethod('offer', { takes: text, gives: optional(text) }),
  /** Deletes all others. */
  keepOnly: startPageImagesMethod('keepOnly', { takes: optional(text) }),
}

/** The PDFs of this computer. */
const localDocumentsMethod = channel('local_documents')
export const localDocuments = {
  /** By its `file:` address; none when there is no such file. */
  find: localDocumentsMethod('find', {
    takes: text,
    gives: optional(record('LocalDocument', { path: text, isPdf: bool })),
  }),
  open: localDocumentsMethod('open', { takes: text, gives: optional(OpenedFile) }),
  /** The engine lets only a window ask for files that was touched itself, and the key may have been pressed in a page. */
  allowChoice: localDocumentsMethod('allowChoice'),
  /** The `file:` addresses of those that the person has chosen in the window's file element with this id. */
  findChosen: localDocumentsMethod('findChosen', { takes: text, gives: list(text) }),
}

/** Files to learn from. The core reads them by their tokens; the window never learns where they lie. */
const TakenFile = record('TakenFile', { token: text, name: text, sizeBytes: int64 })
const learningFilesMethod = channel('learning_files')
export const learningFiles = {
  /** What the person has chosen in the window's file element with this id. */
  takeChosen: learningFilesMethod('takeChosen', { takes: text, gives: list(TakenFile) }),
  /** What the window has open as a private file, such as a PDF in a tab; none when it is gone. */
  takeOpen: learningFilesMethod('takeOpen', {
    takes: record('OpenFile', { path: text, name: text }),
    gives: optional(TakenFile),
  }),
}

/** The log files belong to the host: they take what the window says last, however it ends. */
const appLogMethod = channel('app_log')
export const appLog = {
  open: appLogMethod('open'),
  append: appLogMethod('append', { takes: list(LogRecord) }),
  flush: appLogMethod('flush'),
  clear: appLogMethod('clear'),
}

const memoryPressureMethod = channel('memory_pressure')
export const memoryPressure = {
  /** From the host to the window, again and again while it lasts: `moderate` or `critical`. */
  onMemoryPressure: memoryPressureMethod('onMemoryPressure', { takes: optional(text) }),
}
