import type { CDPSession } from 'puppeteer-core'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { findPageObjects } from './page_objects.ts'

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
  try {
    for (const [type, functionDeclaration] of Object.entries(holds)) {
      const objectId = await findPageObjects({ session, rootId, type, objectGroup })
      if (objectId === undefined) continue
      const isRunning = { objectId, functionDeclaration, returnByValue: true }
      if ((await session.send('Runtime.callFunctionOn', isRunning)).result.value === true) return true
    }
    return false
  } finally {
    await session.send('Runtime.releaseObjectGroup', { objectGroup })
    await session.send('Runtime.releaseObject', { objectId: rootId })
  }
}
