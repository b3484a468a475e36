import type { CDPSession } from 'puppeteer-core'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const objectGroup = 'captures'

/** What a page can hold of a camera or a microphone, and how to tell whether it runs. */
const holds = {
  MediaStream: `function () {
    for (let index = 0; index < this.length; index++) if (this[index].active) return true
    return false
  }`,
  MediaStreamTrack: `function () {
    for (let index = 0; index < this.length; index++) if (this[index].readyState === 'live') return true
    return false
  }`,
}

/**
 * Whether any frame of a page still takes pictures or sound. The engine tells nobody when a page lets go of a camera, so
 * everything is looked at that the page has of one. That takes a moment: it is for pages that nobody sees.
 */
export async function isCapturing({ frames, worlds }: LiveView): Promise<boolean> {
  for (const frameId of frames.ids()) {
    try {
      const root = await worlds.rootElement(frameId)
      if (root && (await isHeld(root.session, root.objectId))) return true
    } catch (error) {
      ignoreIfGone(error)
    }
  }
  return false
}

async function isHeld(session: CDPSession, rootId: string): Promise<boolean> {
  const call = (objectId: string, functionDeclaration: string, returnByValue = false) =>
    session.send('Runtime.callFunctionOn', { objectId, functionDeclaration, returnByValue, objectGroup })
  try {
    // Our scripts have types of their own: those of the page are reached through its root element.
    const { node } = await session.send('DOM.describeNode', { objectId: rootId })
    const { backendNodeId } = node
    const { object } = await session.send('DOM.resolveNode', { backendNodeId, objectGroup })
    for (const [type, isRunning] of Object.entries(holds)) {
      const prototype = `function () { return this.ownerDocument.defaultView.${type}?.prototype }`
      const { result } = await call(object.objectId as string, prototype)
      if (result.objectId === undefined) continue
      const prototypeObjectId = result.objectId
      const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId, objectGroup })
      const answer = await call(objects.objectId as string, isRunning, true)
      if (answer.result.value === true) return true
    }
    return false
  } finally {
    await session.send('Runtime.releaseObjectGroup', { objectGroup })
    await session.send('Runtime.releaseObject', { objectId: rootId })
  }
}
