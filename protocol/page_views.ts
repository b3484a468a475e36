import type { DocumentLayout } from './framed_document.ts'
import type { FramedPdf, FramedText } from './framed_text.ts'
import { KeptFileProgress, OfferedFile, OpenedFile, SavedFile, ShownFile } from './page_files.ts'
import {
  EdgeInsets,
  JsConfirmResponse,
  NavigationAction,
  NavigationActionPolicy,
  NavigationResponse,
  NavigationResponsePolicy,
  ServerTrustAuthResponse,
  ServerTrustChallenge,
  SslCertificate,
  URLProtectionSpace,
  URLRequest,
  UserScript,
  VexlanWebViewSettings,
  VisitedHistoryUpdate,
  WebResourceRequest,
  WebResourceResponse,
  WebUri,
} from './web_view/web_view.ts'
import {
  bool,
  bytes,
  type ChannelMethod,
  channelMethods,
  enumeration,
  float64,
  int64,
  json,
  list,
  optional,
  record,
  secretText,
  type Type,
  text,
  type ValueOf,
} from './wire/wire.ts'

/**
 * How a search begins: a `new` one shows the match at the person's place or the first one from there on, one that is
 * `reopened` only marks that, and the others go on from there to the next match or the one before.
 */
export const SearchStart = enumeration('SearchStart', ['new', 'reopened', 'next', 'previous'])
export type SearchStart = ValueOf<typeof SearchStart>

/**
 * What the window asks of the engine's half of its live pages, what that half reports, and what it asks in turn.
 * Every method names its view by the number that the window gave it.
 */
const method = channelMethods('net.vexlan.browser/page_views')
const viewId = int64
const ofView = record('View', { viewId })

/** Where the person has gone in a frame that a page has begun with something else. */
export const FramePlace = record('FramePlace', { source: WebUri, url: WebUri })
export type FramePlace = ValueOf<typeof FramePlace>

export const VisitedHistory = record('VisitedHistory', {
  url: WebUri,
  title: text,
  isReload: bool,
  /** Entries that lead forward again by themselves. */
  passedEntryIds: list(int64),
  /** Entries of the document that is shown. */
  entryIdsInPage: list(int64),
  framePlaces: list(FramePlace),
  update: VisitedHistoryUpdate,
})
export type VisitedHistory = ValueOf<typeof VisitedHistory>

export const CallAsyncJavaScriptResult = record('CallAsyncJavaScriptResult', {
  value: json('value'),
  error: optional(text),
})
export type CallAsyncJavaScriptResult = ValueOf<typeof CallAsyncJavaScriptResult>

/** What one of our scripts in a page says; the engine states the frame. */
const PageMessage = record('PageMessage', {
  frameId: text,
  isMainFrame: bool,
  url: WebUri,
  origin: text,
  name: text,
  value: json('value'),
})
export type PageMessage = ValueOf<typeof PageMessage>

/** A window that a page has opened, as its element tells of it. */
export const NewWindow = record('NewWindow', { windowId: int64, url: WebUri })
export type NewWindow = ValueOf<typeof NewWindow>
export const NewWindowDetails = record('NewWindowDetails', {
  hasGesture: bool,
  /** The page can write into the window until its own page is there. */
  hasOpener: bool,
})
export type NewWindowDetails = ValueOf<typeof NewWindowDetails>

/** A server or a proxy wants a name and a password. */
export const HttpAuthRequest = record('HttpAuthRequest', {
  protectionSpace: URLProtectionSpace,
  /** How often it has refused what was entered for this page. */
  previousFailureCount: int64,
})
export type HttpAuthRequest = ValueOf<typeof HttpAuthRequest>
export const HttpAuthResponse = record('HttpAuthResponse', { username: text, password: secretText })
export type HttpAuthResponse = ValueOf<typeof HttpAuthResponse>

const viewDetails = {
  viewId,
  settings: VexlanWebViewSettings,
  userScripts: list(UserScript),
  /** Whether the scripts that the person has installed run there. */
  runsInstalledScripts: bool,
  /** Some scripts run in one tab alone. */
  tabId: optional(text),
}

const fileOfView = record('FileOfView', { viewId, url: WebUri })

/** From the window to the engine. */
export const pageViewCommands = {
  /**
   * Announces a view. Its element loads the address, once: no page ever has it, so the engine knows the element's
   * target by it. `opened` follows when everything is in place for the first request. With `isFollowing`, its first page
   * can go back to what was there before it: `wentBack` tells of that.
   */
  open: method('open', {
    takes: record('OpenView', { ...viewDetails, address: text, isFollowing: bool }),
  }),
  /** The view gets a window that a page has opened. The element takes it after the answer, then `release` follows. */
  openNewWindow: method('openNewWindow', {
    takes: record('OpenNewWindow', { windowId: int64, ...viewDetails }),
  }),
  /** Lets the first requests of a new window go, which have waited for its view. */
  release: method('release', { takes: ofView }),
  close: method('close', { takes: ofView }),
  describeNewWindow: method('describeNewWindow', {
    takes: record('NewWindowOfView', { viewId, newWindow: NewWindow }),
    gives: NewWindowDetails,
  }),
  /** How much of the page the window's own screens cover, for pages that lay themselves out around it. */
  setObscuredContentInsets: method('setObscuredContentInsets', {
    takes: record('Insets', { viewId, insets: EdgeInsets }),
  }),
  /** `coveredBelow` is what lies over the end of the page meanwhile, in pixels of the window. */
  findAll: method('findAll', {
    takes: record('Search', { viewId, find: text, coveredBelow: float64, start: SearchStart }),
  }),
  findNext: method('findNext', { takes: record('SearchStep', { viewId, forward: bool }) }),
  clearMatches: method('clearMatches', { takes: ofView }),
  /** The same, and the match that the person has come to is selected. */
  finishFind: method('finishFind', { takes: ofView }),
  describeFile: method('describeFile', { takes: fileOfView, gives: OfferedFile }),
  /** To be called when the engine is about to get permission. Nothing is answered when the file doesn't come. */
  takeFile: method('takeFile', { takes: fileOfView, gives: optional(SavedFile) }),
  /** None when the view shows a page. */
  takeShownFile: method('takeShownFile', { takes: ofView, gives: optional(ShownFile) }),
  /** The window wants the file for itself. Answers when it is whole; false when it has not come to that. */
  keepFile: method('keepFile', { takes: text, gives: bool }),
  dropFile: method('dropFile', { takes: text }),
  /** What it begins with, also while it is still coming. */
  readBeginning: method('readBeginning', {
    takes: record('FileBeginning', { file: text, length: int64 }),
    gives: bytes,
  }),
  /** A kept file that is whole; none when it has gone. */
  openKeptFile: method('openKeptFile', { takes: text, gives: optional(OpenedFile) }),
  /** A picture of the page as it is drawn, as a private content. None when the page is not drawn in time. */
  takePicture: method('takePicture', { takes: ofView, gives: optional(text) }),
  /** The core gets the picture under this name, and stores it when it is told to. Answers whether there is one. */
  handPictureToCore: method('handPictureToCore', {
    takes: record('HandedPicture', { viewId, name: text }),
    gives: bool,
  }),
  /** Whether the page would ask the person before it is left. */
  holdsChanges: method('holdsChanges', { takes: ofView, gives: bool }),
  terminate: method('terminate', { takes: ofView }),
  /** The `file:` addresses of the documents that the person has just dropped on the frame. */
  findDropped: method('findDropped', {
    takes: record('DropOnView', { viewId, frameId: text }),
    gives: list(text),
  }),
  /** Control is down, so that the wheel means the size of the page. */
  takeZoomWheel: method('takeZoomWheel', { takes: ofView }),
  /** Two fingers on a touchpad, over the view. */
  pinch: method('pinch', {
    takes: record('PinchOfView', { viewId, factor: float64, x: float64, y: float64 }),
  }),
  /**
   * PDFs inside the page whose text can't be searched yet. Of each the frame that gets it, how its pages lie, and where
   * the window can read the document once.
   */
  openFramedDocuments: method('openFramedDocuments', {
    takes: ofView,
    gives: list(
      record('FramedDocument', { frameId: text, layout: json<DocumentLayout>('DocumentLayout'), path: text }),
    ),
  }),
  /** Where the window can read once what a frame shows; none for a PDF that is too long or not there yet. */
  openFramedPdf: method('openFramedPdf', {
    takes: record('FramedPdfOfView', { viewId, frameId: text }),
    gives: optional(text),
  }),
  /** What the frames in sight say: in the language in which they are shown, or in their own. */
  readFramedTexts: method('readFramedTexts', {
    takes: record('FramedTextWish', { viewId, asShown: bool }),
    gives: json<readonly (FramedPdf | FramedText)[]>('FramedTexts'),
  }),
  /** Prints the frame that the person means rather than the page around it. Answers whether there is one. */
  printFrame: method('printFrame', { takes: ofView, gives: bool }),
  /** Whether the page has frames that don't come to paper by themselves. */
  hasFramesFromElsewhere: method('hasFramesFromElsewhere', { takes: ofView, gives: bool }),
  /** Puts pictures of them there. Meanwhile the page looks different. */
  pictureFrames: method('pictureFrames', { takes: ofView }),
  /** Prints the page, or only the text selected there if the person chooses so. Answers false where there is none. */
  printWithSelection: method('printWithSelection', { takes: ofView, gives: bool }),
  /** What the engine shows of the paper is from before. */
  renewPrintPreview: method('renewPrintPreview', { takes: ofView }),
  /** As if the person had cancelled what the engine asks about paper. Answers false while it asks nothing. */
  closePrintQuestion: method('closePrintQuestion', { gives: bool }),
  /** Whether the person is being asked. */
  hasPrintQuestion: method('hasPrintQuestion', { gives: bool }),
  /** Whether the page has a camera or a microphone running. */
  isCapturing: method('isCapturing', { takes: ofView, gives: bool }),
  openDeveloperTools: method('openDeveloperTools', { takes: ofView }),
  /**
   * One that lets nothing else run for so long; with `sparesOthers` only if it can't be that of another page. Answers
   * when the page is free.
   */
  endBusyScript: method('endBusyScript', {
    takes: record('BusyView', { viewId, patienceMs: int64, sparesOthers: bool }),
  }),
  /** Tells whether the server was silent for so long. Where nobody asks, the answer is there at once. */
  load: method('load', {
    takes: record('Load', {
      viewId,
      request: URLRequest,
      silenceMs: optional(int64),
      /** Where in the tab's history, if it has been there: a page that has answered to a form is not asked for. */
      place: optional(int64),
    }),
    gives: bool,
  }),
  /** The view's page stands there in its tab's history now. */
  noteStep: method('noteStep', {
    takes: record('StepOfView', { viewId, url: text, place: int64, isAnswer: bool }),
  }),
  /** Whether the view may leave its page, for a navigation that follows. */
  askToLeave: method('askToLeave', {
    takes: record('Departure', { viewId, url: optional(text), isStep: bool }),
    gives: bool,
  }),
  isStrictSite: method('isStrictSite', { takes: record('SiteOfView', { viewId, host: text }), gives: bool }),
  getCertificate: method('getCertificate', { takes: ofView, gives: optional(SslCertificate) }),
  setSettings: method('setSettings', {
    takes: record('Settings', { viewId, settings: VexlanWebViewSettings }),
  }),
  /** From its next document on, a page without a place runs as if somebody looked. */
  runUnseen: method('runUnseen', { takes: ofView }),
  /** `isHeard` of a page that is frozen while it plays something. */
  setExecutionActive: method('setExecutionActive', {
    takes: record('Execution', { viewId, active: bool, isHeard: bool }),
  }),
  /** For a page behind others: what it does there for the person is noticed only from then on. */
  watchWork: method('watchWork', { takes: record('WorkWatch', { viewId, isWatched: bool }) }),
  /** Whether it has sent or received much since it was last asked about, talks with a server, or computes. */
  isAtWork: method('isAtWork', { takes: ofView, gives: bool }),
  /** What its document would ask from now on is declined at once. */
  endDialogs: method('endDialogs', { takes: ofView }),
  /** What is heard stands still until somebody listens again. */
  haltSound: method('haltSound', { takes: record('Silence', { viewId, isHalted: bool }) }),
  /** The element has another size, in the window's pixels, or will have it once the page is seen. */
  resize: method('resize', {
    takes: record('Resize', { viewId, width: float64, height: float64, isToCome: bool }),
  }),
  readHistory: method('readHistory', { takes: ofView, gives: VisitedHistory }),
  /** To an entry of the view's own list, wherever the view stands by then. */
  goToHistoryEntry: method('goToHistoryEntry', {
    takes: record('HistoryEntryOfView', { viewId, entryId: int64 }),
  }),
  /** The next load takes nothing from the cache. */
  skipCache: method('skipCache', { takes: ofView }),

  evaluateJavascript: method('evaluateJavascript', {
    takes: record('Evaluation', { viewId, source: text }),
    gives: json('value'),
  }),
  callAsyncJavaScript: method('callAsyncJavaScript', {
    takes: record('AsyncCall', { viewId, functionBody: text, arguments: json<Record<string, unknown>>() }),
    gives: CallAsyncJavaScriptResult,
  }),
  /** Asks one of our scripts in a frame, the main one when none is named. */
  askPage: method('askPage', {
    takes: record('PageAsk', { viewId, frameId: optional(text), name: text, value: json('value') }),
    gives: json('value'),
  }),
  /** It runs from the next document on. */
  addUserScript: method('addUserScript', {
    takes: record('ScriptAddition', { viewId, userScript: UserScript }),
  }),
  /** What has come from a page over such a port. */
  hearLastWords: method('hearLastWords', {
    takes: record('LastWords', { viewId, secret: text, message: optional(text) }),
  }),
  /** Tells an installed script in the view something, unless the view has gone on to another document. */
  tellInstalledScript: method('tellInstalledScript', {
    takes: record('ScriptNews', {
      viewId,
      documentId: text,
      scriptId: text,
      event: text,
      data: json('value'),
    }),
  }),
  /** Brings them up to date in the open page. Answers false when it has to be loaded anew for that. */
  renewScripts: method('renewScripts', { takes: ofView, gives: bool }),
  /** The same for all pages: answers those that have to be loaded anew. */
  viewsWithOutdatedScripts: method('viewsWithOutdatedScripts', { gives: list(viewId) }),
  /** What installed scripts have stored in private pages is forgotten. */
  forgetPrivateScriptValues: method('forgetPrivateScriptValues'),
  /** What pages have kept for their tabs alone since then. The engine forgets what it holds itself. */
  forgetKeptSessions: method('forgetKeptSessions', { takes: int64 }),
  removeUserScriptsByGroupName: method('removeUserScriptsByGroupName', {
    takes: record('ScriptRemoval', { viewId, groupName: text }),
  }),
}

/**
 * These may be asked before the view is there: they wait on the engine's side, in their order, so that the first page has
 * them all and comes without another question.
 */
export const commandsForFirstPage: ReadonlySet<unknown> = new Set([
  pageViewCommands.load,
  pageViewCommands.setSettings,
  pageViewCommands.resize,
  pageViewCommands.setObscuredContentInsets,
  pageViewCommands.addUserScript,
  pageViewCommands.removeUserScriptsByGroupName,
  pageViewCommands.runUnseen,
])

/** In the window's pixels, from the top left corner of the page's element. */
const MatchMark = record('MatchMark', { left: float64, top: float64, width: float64, height: float64 })
export type MatchMark = ValueOf<typeof MatchMark>

/** From the engine to the window. */
export const pageViewEvents = {
  receivedHttpError: method('receivedHttpError', {
    takes: record('HttpError', { viewId, request: WebResourceRequest, response: WebResourceResponse }),
  }),
  opened: method('opened', { takes: ofView }),
  /** A page wants back to what was there before the view's first one. */
  wentBack: method('wentBack', { takes: ofView }),
  /** The connection was lost before anything of the page was there to be seen. */
  brokeOff: method('brokeOff', { takes: record('BrokenDocument', { viewId, url: WebUri }) }),
  /** The engine saves a file without asking, since the person has chosen that in its menu of a picture or a film. */
  fileBegun: method('fileBegun', { takes: fileOfView }),
  keptFileProgressed: method('keptFileProgressed', { takes: KeptFileProgress }),
  findResultReceived: method('findResultReceived', {
    takes: record('FindResult', {
      viewId,
      activeMatchOrdinal: int64,
      numberOfMatches: int64,
      isDoneCounting: bool,
    }),
  }),
  /** How much larger or smaller than its own pixels the window draws the page. */
  scaled: method('scaled', { takes: record('ScaledView', { viewId, scale: float64 }) }),
  /** What find in page has to mark now, in place of all that it had before. */
  matchesPlaced: method('matchesPlaced', {
    takes: record('MatchesPlaced', { viewId, others: list(MatchMark), active: list(MatchMark) }),
  }),
  /** One of our worlds in the page wants a port to the window, under this name. */
  portWanted: method('portWanted', { takes: record('PortWanted', { viewId, name: text }) }),
  /** Cookies were kept that are to be on the disk soon. */
  cookiesDue: method('cookiesDue', { takes: ofView }),
  pageMessage: method('pageMessage', {
    takes: record('PageMessageOfView', { viewId, message: PageMessage }),
  }),
}

/** A question of the engine and the window's answer to it, which may take as long as a person does. */
export interface PageQuestion<T = unknown, G = unknown> {
  readonly asked: ChannelMethod<{ viewId: number; question: number; value: T }, void>
  readonly answered: ChannelMethod<{ question: number; answer?: G; error?: string }, void>
}

function question<T, G>(
  name: string,
  { takes, gives }: { takes: Type<T>; gives: Type<G> },
): PageQuestion<T, G> {
  const asked = record('Asked', { viewId, question: int64, value: takes })
  const answered = record('Answered', { question: int64, answer: optional(gives), error: optional(text) })
  return {
    asked: method(name, { takes: asked }),
    answered: method(`${name}.answer`, { takes: answered }),
  } as unknown as PageQuestion<T, G>
}

/** From the engine to the window and back. No answer means the safe one. */
export const pageViewQuestions = {
  shouldOverrideUrlLoading: question('shouldOverrideUrlLoading', {
    takes: NavigationAction,
    gives: NavigationActionPolicy,
  }),
  onNavigationResponse: question('onNavigationResponse', {
    takes: NavigationResponse,
    gives: NavigationResponsePolicy,
  }),
  /** What extensions change about the first request of a window that a page has opened: its address or its headers. */
  changesToFirst: question('changesToFirst', { takes: URLRequest, gives: URLRequest }),
  /** "Leave this page?" */
  onJsBeforeUnload: question('onJsBeforeUnload', { takes: WebUri, gives: JsConfirmResponse }),
  onReceivedServerTrustAuthRequest: question('onReceivedServerTrustAuthRequest', {
    takes: ServerTrustChallenge,
    gives: ServerTrustAuthResponse,
  }),
  onReceivedHttpAuthRequest: question('onReceivedHttpAuthRequest', {
    takes: HttpAuthRequest,
    gives: HttpAuthResponse,
  }),
  /** One of our scripts waits for an answer. */
  pageAsk: question('pageAsk', { takes: PageMessage, gives: json('value') }),
}
