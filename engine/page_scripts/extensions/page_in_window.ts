import {
  type ExtensionPageNews,
  extensionPageNews,
  extensionPageQuestion,
} from '../../../protocol/extension_page.ts'
import { isRepeated, isReserved, windowCommandOf } from '../../../protocol/window_keys.ts'
import { askBrowser } from './native.ts'
import { ownTabNumber } from './own_tab.ts'
import { replace } from './replace.ts'

/** In an extension's page that nobody sees, `open` makes a tab. */
export function openTabsFromUnseenPage(): void {
  if (parent !== self) return
  replace(globalThis, 'open', (address: string | URL = 'about:blank') => {
    const { href: url } = new URL(address, document.baseURI)
    askBrowser('tabs.create', [{ url }]).catch(() => {})
    return null
  })
}

type Step = 'back' | 'forward'
const stepOfButton: Readonly<Record<number, Step>> = { 3: 'back', 4: 'forward' }

const isMac = navigator.platform.startsWith('Mac')

/** On a Mac the arrows move through text. */
function stepOfKey({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): Step | undefined {
  if (ctrlKey || shiftKey || altKey === metaKey) return undefined
  if (metaKey !== isMac) return undefined
  const [back, forward] = isMac ? ['[', ']'] : ['ArrowLeft', 'ArrowRight']
  return key === back ? 'back' : key === forward ? 'forward' : undefined
}

/** The engine asks only pages that somebody has touched. */
function wouldAsk(): boolean {
  const event = document.createEvent('BeforeUnloadEvent') as BeforeUnloadEvent
  event.initEvent('beforeunload', false, true)
  dispatchEvent(event)
  return event.defaultPrevented || event.returnValue !== ''
}

type Say = (news: ExtensionPageNews) => void

/** For a page of the extension that our window shows: a popup, or one in a tab. */
export function linkPageWithWindow(): void {
  const windowOrigin = location.ancestorOrigins[0]
  if (parent === self || parent !== top || windowOrigin === undefined) return
  const say: Say = (news) => parent.postMessage({ [extensionPageNews]: news }, windowOrigin)
  const fillsTab = ownTabNumber() !== undefined

  replace(globalThis, 'close', () => say({ close: true, byKey: false }))
  if (fillsTab) replaceSteps(say)
  openInWindow(say, fillsTab)
  passKeys(say, fillsTab)
  // Some take `top` for their own page, which it is elsewhere, and end there.
  addEventListener('error', ({ error }) => {
    if (error?.name === 'SecurityError') askBrowser('missing', ['pages.top']).catch(() => {})
  })
  addEventListener('message', (event) => {
    if (event.source !== parent || event.data?.[extensionPageQuestion] === undefined) return
    event.stopImmediatePropagation()
    say({ holdsChanges: navigator.userActivation.hasBeenActive && wouldAsk() })
  })
  // The engine lets no frame take the keyboard by itself, and we give it to the frame.
  addEventListener(
    'focus',
    () => {
      if (document.activeElement === document.body)
        document.querySelector<HTMLElement>('[autofocus]')?.focus()
    },
    { once: true },
  )
  tellPlace(say)
  tellTitleAndSize(say)
}

/** The engine would take the steps of our whole window. */
function replaceSteps(say: Say): void {
  const { prototype } = History
  replace(prototype, 'back', () => say({ steps: -1 }))
  replace(prototype, 'forward', () => say({ steps: 1 }))
  replace(prototype, 'go', (steps = 0) => (Number(steps) ? say({ steps: Number(steps) }) : location.reload()))
}

/** What the page opens beside itself, and every page of the web. */
function openInWindow(say: Say, fillsTab: boolean): void {
  const open = (address: string, isInBackground = false) => say({ open: address, isInBackground })
  replace(globalThis, 'open', (address: string | URL = 'about:blank') => {
    open(new URL(address, document.baseURI).href)
    return null
  })
  addEventListener('click', (event) => {
    const link = event.composedPath().find((each) => each instanceof HTMLAnchorElement)
    if (!link?.href || event.defaultPrevented || link.hasAttribute('download')) return
    const isOther =
      (!fillsTab && !link.href.startsWith(location.origin)) ||
      (link.target !== '' && link.target !== '_self') ||
      event.ctrlKey ||
      event.metaKey
    if (!isOther || !/^(https?|chrome-extension):/.test(link.protocol)) return
    event.preventDefault()
    open(link.href, event.ctrlKey || event.metaKey)
  })
  navigation.addEventListener('navigate', (event) => {
    const { url } = event.destination
    if (!event.cancelable || !/^https?:/.test(url)) return
    event.preventDefault()
    if (fillsTab) say({ leaveFor: url })
    else open(url)
  })
}

/** Those that mean the browser, and the steps that a mouse has buttons for. */
function passKeys(say: Say, fillsTab: boolean): void {
  const takeStep = (event: Event, step: Step | undefined) => {
    if (!step || !fillsTab) return
    event.preventDefault()
    say({ step })
  }
  addEventListener('keydown', (event) => {
    const command = windowCommandOf(event, isMac)
    if (command && (isReserved(command) || !event.defaultPrevented)) {
      event.preventDefault()
      if (!event.repeat || isRepeated(command)) say({ windowKey: command })
      return
    }
    if (event.defaultPrevented) return
    if (event.key === 'Escape') say({ close: true, byKey: true })
    takeStep(event, stepOfKey(event))
  })
  addEventListener('mouseup', (event) => {
    if (!event.defaultPrevented) takeStep(event, stepOfButton[event.button])
  })
}

function tellPlace(say: Say): void {
  const tell = (kind: NavigationType | null | undefined) =>
    say({ at: location.href, isNewStep: kind === 'push', isLoading: document.readyState === 'loading' })
  tell(navigation.activation?.navigationType)
  navigation.addEventListener('currententrychange', ({ navigationType }) => {
    tell(navigationType)
    say({ title: document.title })
  })
}

function tellTitleAndSize(say: Say): void {
  const { documentElement: root } = document
  let lastSize = ''
  const measure = () => {
    if (!document.body) return
    const { width, height } = sizeOf(root)
    changes.takeRecords()
    const size = `${width} ${height}`
    if (size !== lastSize) say({ width, height })
    lastSize = size
  }
  let lastTitle: string | undefined
  const tellTitle = () => {
    lastTitle = document.title
    say({ title: lastTitle })
  }
  const changes = new MutationObserver(() => {
    measure()
    if (document.title !== lastTitle) tellTitle()
  })
  const sizes = new ResizeObserver(measure)
  addEventListener('DOMContentLoaded', () => {
    changes.observe(root, { subtree: true, childList: true, characterData: true, attributes: true })
    sizes.observe(document.body)
    measure()
    tellTitle()
  })
  addEventListener('load', () => {
    say({ isLoaded: true })
    measure()
    tellTitle()
  })
}

/** As wide as it says, or else as narrow as its content allows, and as high as that is. */
function sizeOf(root: HTMLElement): { readonly width: number; readonly height: number } {
  const { style } = root
  const before = root.getAttribute('style')
  const ownWidth = root.computedStyleMap().get('width')
  const hasWidth = ownWidth instanceof CSSUnitValue && ownWidth.unit === 'px'
  if (!hasWidth) style.setProperty('width', 'min-content', 'important')
  const width = Math.ceil(Math.max(root.getBoundingClientRect().width, document.body.scrollWidth))
  style.cssText = before ?? ''
  style.setProperty('height', 'auto', 'important')
  const height = Math.ceil(root.getBoundingClientRect().height)
  if (before === null) root.removeAttribute('style')
  else style.cssText = before
  return { width, height }
}
