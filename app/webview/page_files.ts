import type { OfferedFile, SavedFile } from '../../protocol/page_files.ts'
import { pageViewCommands, pageViewEvents } from '../../protocol/page_views.ts'
import type { DownloadStartRequest } from '../../protocol/web_view/web_view.ts'
import { callHost, serveHost } from '../platform/host_channels.ts'
import { FilesOfWish } from './files_of_wish.ts'
import type { VexlanWebViewController } from './page_view.ts'
import type { WebViewEvents } from './web_view_events.ts'

/** A file that a page gives. Its server waits until somebody takes it, or everybody has declined. */
export interface PageFile {
  /** The page wants this without a person having touched it or asked for the file by its address. */
  readonly isUnasked: boolean
  /** A person has pressed "Download" in the engine's viewer, which shows the document in a frame. */
  readonly isFromViewer: boolean
  /** The page itself wants it saved and not shown: its link says `download`. */
  readonly isOnlyToSave: boolean
  /** The same for all that has come of one click. */
  readonly wish: number
  /** Lets the engine save it, with the request that the page has made. Nothing comes back when it doesn't arrive. */
  take(): Promise<SavedFile | undefined>
  /** What it begins with. Whoever looks has not taken it yet. */
  readBeginning(length: number): Promise<Uint8Array>
  /** Takes it for the window itself. Nothing comes back when it doesn't arrive. */
  keep(): Promise<KeptFile | undefined>
  /** Whether asking for its address once more gives the same file. */
  readonly isRepeatable: boolean
}

/** A file of the window's own. It goes when the browser ends, if nobody drops it before. */
export interface KeptFile extends SavedFile {
  /** False when it has not come whole. */
  readonly isWhole: Promise<boolean>
  /** Hears how much of it is there. */
  onProgress: ((receivedBytes: number) => void) | undefined
}

const comingFiles = new Map<string, KeptFile>()
serveHost(pageViewEvents.keptFileProgressed, ({ file, receivedBytes }) =>
  comingFiles.get(file)?.onProgress?.(receivedBytes),
)

function keep(saved: SavedFile): KeptFile {
  const isWhole = callHost(pageViewCommands.keepFile, saved.file)
  const kept: KeptFile = { ...saved, isWhole, onProgress: undefined }
  comingFiles.set(saved.file, kept)
  void isWhole.finally(() => comingFiles.delete(saved.file)).catch(() => {})
  return kept
}

interface EnginePermission {
  allow(): void
  deny(): void
}

interface Offer {
  readonly view: VexlanWebViewController
  readonly events: Partial<WebViewEvents>
  readonly url: string
  /** None for a file that the engine is saving already. */
  readonly permission?: EnginePermission
}

const filesOfLastWish = new WeakMap<VexlanWebViewController, FilesOfWish>()

/** What the engine may save and, as far as the window knows, has not begun. */
const allowedOffers = new Set<Offer>()

const lastDescribed = new WeakMap<VexlanWebViewController, Promise<unknown>>()

/** In the order in which the page gives them, be the answer for a later one here first. */
function describe(view: VexlanWebViewController, url: string): Promise<OfferedFile> {
  const asked = callHost(pageViewCommands.describeFile, { viewId: view.id, url })
  const described = Promise.all([asked, lastDescribed.get(view)]).then(([known]) => known)
  lastDescribed.set(
    view,
    described.catch(() => {}),
  )
  return described
}

/** Whatever nobody takes is dropped. Answers whether the file was taken. */
export async function offerFile(offer: Offer): Promise<boolean> {
  const { view, events, url, permission } = offer
  // The engine can be quicker with an allowed file than the call that takes it.
  if (!permission && allowedOffers.values().some((each) => each.view === view && each.url === url))
    return false
  if (view.getSettings().useOnDownloadStart !== true || !events.onDownloadStartRequest) {
    permission?.deny()
    return false
  }
  const known = await describe(view, url)
  const described = { ...known, canWait: known.canWait && permission !== undefined }
  const last = filesOfLastWish.get(view)
  const files = last?.wish === described.wish ? last : new FilesOfWish(described.wish)
  filesOfLastWish.set(view, files)
  if (!described.canWait)
    return files.offerInTurn(described.isWanted, (hasBegun) =>
      offerDescribed(offer, described, files, { hasBegun }),
    )
  // Pages remove such frames after a moment. The engine then still saves the file, but tells nobody.
  if (described.isFramed && files.hasRoom)
    return files.noteWritten(offerDescribed(offer, described, files, { isTakenAhead: true }))
  return offerDescribed(offer, described, files)
}

async function offerDescribed(
  offer: Offer,
  { request, canWait, isFromViewer, isOnlyToSave, isWanted, isRepeatable, wish }: OfferedFile,
  files: FilesOfWish,
  { isTakenAhead = false, hasBegun = () => {} } = {},
): Promise<boolean> {
  const { view, events, url, permission } = offer
  const viewId = view.id
  let taking: Promise<SavedFile | undefined> | undefined
  const take = () => {
    taking = callHost(pageViewCommands.takeFile, { viewId, url })
    if (permission) {
      allowedOffers.add(offer)
      void taking.finally(() => allowedOffers.delete(offer)).catch(() => {})
      permission.allow()
    }
    return taking
  }
  if (isTakenAhead) void take()
  let offered: DownloadStartRequest = request
  if (!canWait && !files.isDeclined) {
    const saved = await take()
    if (!saved) {
      permission?.deny()
      return false
    }
    offered = {
      ...request,
      suggestedFilename: request.suggestedFilename || saved.name,
      contentLength: saved.totalBytes,
    }
  }
  // The name that a page has given to such a file goes before the server's.
  if (canWait || !request.suggestedFilename) offered = await view.sentNames.complete(offered)
  let isTaken = false
  const file: PageFile = {
    isUnasked: !isWanted,
    isFromViewer,
    isOnlyToSave,
    wish,
    isRepeatable,
    take() {
      isTaken = true
      return taking ?? take()
    },
    async readBeginning(length) {
      if (!canWait && !taking) return new Uint8Array()
      const saved = await (taking ?? take())
      return saved ? callHost(pageViewCommands.readBeginning, { file: saved.file, length }) : new Uint8Array()
    },
    async keep() {
      const saved = await this.take()
      return saved && keep(saved)
    },
  }
  hasBegun()
  const answer = await events.onDownloadStartRequest?.(view, offered, file)
  if (answer?.action === 'CANCEL') files.isDeclined = true
  const saved = await taking
  if (isTaken) return true
  if (saved) await callHost(pageViewCommands.dropFile, saved.file)
  else permission?.deny()
  return false
}
