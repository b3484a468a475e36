import { inTime } from '../../host/time_limit.ts'
import type { FramedPdf, FramedText } from '../../protocol/framed_text.ts'
import { framesInSight, installFramedText } from './frames_in_sight.ts'
import type { LiveView } from './live_view.ts'

/** Who reads the page waits for it. */
const answersWithinMs = 3000

/** What the frames of a page say to whoever looks at it. */
export async function readFramedTexts(view: LiveView, asShown: boolean): Promise<(FramedPdf | FramedText)[]> {
  const read = async (frameId: string) => {
    if (view.frames.get(frameId)?.isPdf) return { pdfFrameId: frameId }
    await installFramedText(view, frameId)
    return (await view.worlds.ask('readFramedText', asShown, frameId)) as FramedText
  }
  const frameIds = await framesInSight(view)
  const texts = frameIds.map((id) => inTime(answersWithinMs, read(id)).catch(() => undefined))
  const isSaid = (text: FramedPdf | FramedText | undefined) =>
    text !== undefined && ('pdfFrameId' in text || text.plainText !== '')
  return (await Promise.all(texts)).filter(isSaid) as (FramedPdf | FramedText)[]
}
