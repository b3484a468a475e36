import type { CDPSession, Protocol } from 'puppeteer-core'
import type { LiveFrame } from './frames.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

/** The pages tell the engine what not to wait for. */
export function leaveOutOfPrint(view: LiveView): void {
  const known = new WeakSet<LiveFrame>()
  view.onEachSession((session) =>
    session.on('Page.frameNavigated', ({ frame: { id } }) => {
      const frame = view.frames.get(id)
      const parent = view.frames.get(frame?.parentId ?? '')
      if (!frame || !parent) return
      const isElsewhere = frame.session !== parent.session
      if (isElsewhere === known.has(frame)) return
      if (isElsewhere) known.add(frame)
      else known.delete(frame)
      view.worlds.tellAround(id, 'drawnElsewhere', { isElsewhere }).catch(ignoreIfGone)
    }),
  )
}

/**
 * Who works in a PDF inside a page, or sees little else, wants the whole document on paper, not the part of it in sight. So
 * it is with a page from elsewhere that is most of this one, and with a frame in which text is selected. Answers whether
 * there is such a frame.
 */
export async function printFrame(view: LiveView): Promise<boolean> {
  const frameId = await findPrinted(view, view.targetId).catch(ignoreIfGone)
  const { frames, worlds } = view
  const isPdf = frameId !== undefined && frames.get(frameId)?.isPdf
  if (!isPdf) {
    const inUse = await frameWithKeyboard(view).catch(ignoreIfGone)
    if (inUse && inUse !== view.targetId && (await printWithSelection(view, inUse))) return true
  }
  if (!frameId) return false
  // The engine's viewer runs in a frame of its own there, and hears what a page may ask of it.
  const printing = isPdf ? frames.ids().find((id) => frames.get(id)?.parentId === frameId) : frameId
  if (printing === undefined) return false
  worlds.evaluate(isPdf ? `postMessage({ type: 'print' })` : 'print()', printing).catch(ignoreIfGone)
  return true
}

const printKey = {
  key: 'p',
  code: 'KeyP',
  windowsVirtualKeyCode: 80,
  // With it, what no page takes goes on to the engine.
  nativeVirtualKeyCode: 80,
  modifiers: process.platform === 'darwin' ? 4 : 2,
}

/**
 * Where a script asks for the paper, the engine doesn't offer to print only what is selected, and couldn't. So it gets the
 * key that a person would press for it. Answers false where no text is selected, or nothing comes of it.
 */
export async function printWithSelection(view: LiveView, frameId: string): Promise<boolean> {
  const { session, worlds } = view
  try {
    if (!(await worlds.ask('expectPrintKey', null, frameId))) return false
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...printKey })
    session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...printKey }).catch(ignoreIfGone)
    return (await worlds.ask('hasBegunToPrint', null, frameId)) === true
  } catch {
    // The page has gone.
    return false
  }
}

/** The page that asks how to print. */
export async function findPrintQuestion(
  engine: Pick<CDPSession, 'send'>,
): Promise<Protocol.Target.TargetInfo | undefined> {
  const { targetInfos } = await engine.send('Target.getTargets')
  return targetInfos.find(({ url }) => url === 'chrome://print/')
}

/** A page that prints itself can get pictures of its frames only when the engine has begun to ask. */
export async function renewPrintPreview({ session }: LiveView): Promise<void> {
  const engine = session.connection()
  const question = engine && (await findPrintQuestion(engine))
  const dialog = question && (await engine.createSession(question))
  const expression = `document.querySelector('print-preview-app').shadowRoot
    .querySelector('print-preview-preview-area').startPreview(true)`
  await dialog?.send('Runtime.evaluate', { expression }).catch(ignoreIfGone)
}

/**
 * It hears Escape before it has an address, and so before anybody can answer it. What else has none yet does nothing at it.
 */
export async function closePrintQuestion(engine: CDPSession): Promise<boolean> {
  const pressed = new Set<string>()
  for (const end = Date.now() + closesWithinMs; Date.now() < end; ) {
    const { targetInfos } = await engine.send('Target.getTargets')
    const ids = new Set(targetInfos.map(({ targetId }) => targetId))
    if (!pressed.isSubsetOf(ids)) return true
    for (const target of targetInfos) {
      const { targetId, type, url } = target
      if (pressed.has(targetId) || (url !== 'chrome://print/' && (type !== 'other' || url !== ''))) continue
      pressed.add(targetId)
      pressEscape(engine, target).catch(ignoreIfGone)
    }
    if (pressed.size === 0) return false
    await new Promise((resolve) => setTimeout(resolve, lookAgainMs))
  }
  return false
}

async function pressEscape(engine: CDPSession, question: Protocol.Target.TargetInfo): Promise<void> {
  const dialog = await engine.connection()?.createSession(question)
  await dialog?.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...escapeKey })
}

const closesWithinMs = 5000
const lookAgainMs = 20
const escapeKey = { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 27, nativeVirtualKeyCode: 27 }

async function frameWithKeyboard(view: LiveView): Promise<string> {
  let frameId = view.targetId
  for (let inner: string | undefined = frameId; inner; inner = await findFrame(view, frameId, 'activeFrame'))
    frameId = inner
  return frameId
}

/** `isMost`: of the page, so that its frames are too. */
async function findPrinted(view: LiveView, aroundId: string, isMost = true): Promise<string | undefined> {
  for (const name of ['activeFrame', 'mainFrame']) {
    const frameId = await findFrame(view, aroundId, name)
    const frame = frameId && view.frames.get(frameId)
    if (!frame) continue
    if (frame.isPdf) return frameId
    const isMostToo = isMost && name === 'mainFrame'
    const inner = await findPrinted(view, frameId, isMostToo)
    if (inner) return inner
    if (isMostToo && frame.session !== view.frames.get(aroundId)?.session) return frameId
  }
  return undefined
}

/** The one that a script of ours answers with, in the frame around it. */
async function findFrame({ worlds }: LiveView, aroundId: string, name: string): Promise<string | undefined> {
  const objectGroup = 'printedFrame'
  const { session, objectIds } = await worlds.askForElements(name, aroundId, objectGroup)
  const [objectId] = objectIds
  if (objectId === undefined) return undefined
  const { node } = await session.send('DOM.describeNode', { objectId })
  await session.send('Runtime.releaseObjectGroup', { objectGroup })
  return node.frameId
}
