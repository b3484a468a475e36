import { inTime } from '../../host/time_limit.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'
import { capture } from './pictures.ts'

/** Who prints waits for it. Frames whose turn doesn't come stay empty. */
const longestMs = 3000
const drawnWithinMs = 300

/** Whether other processes draw a part of the page, which doesn't come to paper by itself. */
export function hasFramesFromElsewhere(view: LiveView): boolean {
  return framesFromElsewhere(view).length > 0
}

/** Lays pictures of them in their places on paper. Each comes into sight for its own, which a person should not see. */
export async function pictureFrames(view: LiveView): Promise<void> {
  const endsAt = performance.now() + longestMs
  await install(view, view.targetId)
  // The page or a frame may go meanwhile.
  const ask = (name: string) => view.worlds.ask(name, null).catch(() => {})
  await ask('beginFramePictures')
  for (const frameId of framesFromElsewhere(view)) await pictureFrame(view, frameId, endsAt).catch(() => {})
  await ask('endFramePictures')
  await untilDrawn(view, view.targetId)
}

async function pictureFrame(view: LiveView, frameId: string, endsAt: number): Promise<void> {
  let picture: string | undefined
  while (
    performance.now() < endsAt &&
    (await view.worlds.tellAround(frameId, 'takeFramePicture', { picture })) === true
  ) {
    await Promise.all(framesWithin(view, frameId).map((id) => untilDrawn(view, id)))
    picture = await capture(view)
    if (picture === undefined) return
  }
}

function framesFromElsewhere({ frames, session, targetId }: LiveView): readonly string[] {
  return frames.ids().filter((id) => {
    const frame = frames.get(id)
    return frame?.parentId === targetId && (frame.isPdf || frame.session !== session)
  })
}

function framesWithin(view: LiveView, frameId: string): readonly string[] {
  const inside = view.frames.ids().filter((id) => view.frames.get(id)?.parentId === frameId)
  return [frameId, ...inside.flatMap((id) => framesWithin(view, id))]
}

/** One that has been out of sight has nothing to show yet. */
async function untilDrawn(view: LiveView, frameId: string): Promise<void> {
  await install(view, frameId)
  const drawn = view.worlds.ask('untilDrawn', null, frameId)
  await inTime(
    drawnWithinMs,
    drawn.catch(() => {}),
  )
}

function install({ worlds }: LiveView, frameId: string): Promise<void> {
  return worlds.installOnce('frames_on_paper', () => readPageScript('frames_on_paper'), frameId)
}
