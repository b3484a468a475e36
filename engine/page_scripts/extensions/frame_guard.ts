/**
 * Runs first in every document that our window shows in a frame. An extension can make some that have no script of ours,
 * and Chromium's own `chrome.tabs` there could close our window or end the browser.
 */
import { engineNamespaces } from '../../../protocol/extension_api.ts'
import { limitDocumentViewer } from './limit_document_viewer.ts'
import { replaceForGood } from './replace.ts'

type Members = Record<string, unknown>
const world = globalThis as unknown as Members
const rootNames = ['chrome', 'browser']

/** The names stay, for the first script. */
function harmless(family: unknown): unknown {
  if (typeof family !== 'object' || family === null) return undefined
  return Object.fromEntries(
    Object.entries(family).map(([name, member]) => [name, typeof member === 'function' ? () => {} : member]),
  )
}

/**
 * The next document keeps the objects of an empty one that somebody has touched, and Chromium adds to them without a
 * word to us. It gives up at the first name that it can't take, and those behind `tabs` in the alphabet are missing too.
 */
function keepPlaces(): void {
  for (const rootName of rootNames) {
    const root = (world[rootName] ?? {}) as Members
    // Many pages have a `const browser` of their own. Without our `chrome`, Chromium would bring one with its tabs.
    const isFree = rootName === 'browser'
    Object.defineProperty(world, rootName, {
      value: root,
      enumerable: true,
      configurable: isFree,
      writable: isFree,
    })
    for (const name of ['tabs', 'windows']) {
      let family: unknown
      const set = (given: unknown) => {
        family = given
      }
      Object.defineProperty(root, name, { get: () => family, set, enumerable: true })
    }
  }
}

/**
 * When the window is to close, each frame is asked too, and who agrees to leave one would agree for the whole window,
 * which has more to keep. So a frame asks only before it goes on by itself.
 */
function askOnlyForFrame(): void {
  let isGoingOn = false
  navigation.addEventListener('navigate', () => {
    isGoingOn = true
    setTimeout(() => {
      isGoingOn = false
    })
  })
  // One that our own script makes up leaves nothing.
  addEventListener(
    'beforeunload',
    (event) => isGoingOn || !event.isTrusted || event.stopImmediatePropagation(),
  )
}

const isInWindow = [...location.ancestorOrigins].at(-1)?.startsWith('isolated-app:')
if (isInWindow) askOnlyForFrame()

const chrome = world.chrome as { readonly runtime?: { readonly id?: string } } | undefined
const extension = chrome?.runtime?.id
/** The engine's own, which shows the PDFs inside pages, and stays black without its functions. */
const documentViewer = 'mhjfbmdgcfjbbpaeojofohoefgiehjai'
if (chrome && extension === documentViewer && !isInWindow) limitDocumentViewer(chrome)
else if (extension)
  for (const rootName of rootNames) {
    const root = (world[rootName] ?? {}) as Members
    for (const name of Object.keys(root))
      if (!engineNamespaces.has(name)) replaceForGood(root, name, harmless(root[name]))
  }
else if (origin.startsWith('chrome-extension:')) keepPlaces()
