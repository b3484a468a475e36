import { inTime } from '../../host/time_limit.ts'
import type { FramedText } from '../../protocol/framed_text.ts'
import { ClosedFrames } from './agent/closed_frames.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'

/** Who reads the page waits for it. */
const answersWithinMs = 3000
const deepestFrame = 5

/**
 * What the frames of a page say to whoever looks at it, in their order. Those that nobody sees are left out, and those
 * that are for the person alone.
 */
export function readFramedTexts(view: LiveView, asShown: boolean): Promise<FramedText[]> {
  const { frames, targetId, worlds } = view
  const closed = new ClosedFrames(frames)
  const install = (frameId: string) =>
    worlds.installOnce('framed_text', () => readPageScript('framed_text'), frameId)

  const readIn = async (holderId: string, depth = 0): Promise<FramedText[]> => {
    const inside = frames.ids().filter((id) => {
      const frame = frames.get(id)
      return frame?.parentId === holderId && !frame.isPdf
    })
    if (inside.length === 0 || depth >= deepestFrame) return []
    await install(holderId)
    const read = async (frameId: string) => {
      const isShown = (await worlds.tellAround(frameId, 'showsFrame', {})) === true
      if (!isShown || (await closed.has(frameId))) return []
      await install(frameId)
      const [own, within] = await Promise.all([
        worlds.ask('readFramedText', asShown, frameId) as Promise<FramedText>,
        readIn(frameId, depth + 1),
      ])
      return own.plainText ? [own, ...within] : within
    }
    // One may hang, or go while it is read.
    const texts = inside.map((id) => inTime(answersWithinMs, read(id)).catch(() => undefined))
    return (await Promise.all(texts)).flatMap((text) => text ?? [])
  }
  return readIn(targetId)
}
