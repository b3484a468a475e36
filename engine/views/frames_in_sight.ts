import { inTime } from '../../host/time_limit.ts'
import { ClosedFrames } from './agent/closed_frames.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'

/** Who reads the page waits for it. */
const answersWithinMs = 2000
const deepestFrame = 5

/**
 * The frames whose text somebody reads with the page, in their order, also those with a PDF. Those that nobody sees are not
 * among them, nor those that are for the person alone.
 */
export function framesInSight(view: LiveView): Promise<string[]> {
  const { frames, targetId, worlds } = view
  const closed = new ClosedFrames(frames)
  const findIn = async (holderId: string, depth = 0): Promise<string[]> => {
    const inside = frames.ids().filter((id) => frames.get(id)?.parentId === holderId)
    // A PDF holds only the engine's viewer.
    if (inside.length === 0 || depth >= deepestFrame || frames.get(holderId)?.isPdf) return []
    await installFramedText(view, holderId)
    const find = async (frameId: string) => {
      const isShown = (await worlds.tellAround(frameId, 'showsFrame', {})) === true
      return isShown && !(await closed.has(frameId)) ? [frameId, ...(await findIn(frameId, depth + 1))] : []
    }
    // One may hang, or go meanwhile.
    const found = inside.map((id) => inTime(answersWithinMs, find(id)).catch(() => undefined))
    return (await Promise.all(found)).flatMap((ids) => ids ?? [])
  }
  return findIn(targetId)
}

export function installFramedText({ worlds }: LiveView, frameId: string): Promise<void> {
  return worlds.installOnce('framed_text', () => readPageScript('framed_text'), frameId)
}
