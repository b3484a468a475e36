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
 * it is with a page from elsewhere that is most of this one. Answers whether there is such a frame.
 */
export async function printFrame(view: LiveView): Promise<boolean> {
  const frameId = await findPrinted(view, view.targetId).catch(ignoreIfGone)
  if (!frameId) return false
  const { frames, worlds } = view
  const isPdf = frames.get(frameId)?.isPdf
  // The engine's viewer runs in a frame of its own there, and hears what a page may ask of it.
  const printing = isPdf ? frames.ids().find((id) => frames.get(id)?.parentId === frameId) : frameId
  if (printing === undefined) return false
  worlds.evaluate(isPdf ? `postMessage({ type: 'print' })` : 'print()', printing).catch(ignoreIfGone)
  return true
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
