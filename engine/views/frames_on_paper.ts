import { inTime } from '../../host/time_limit.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'
import { capture } from './pictures.ts'

/** Who prints waits for it. Frames whose turn doesn't come stay empty. */
const longestMs = 10_000
const drawnWithinMs = 300
const held = { isHeld: true }

/** Whether other processes draw a part of the page, which doesn't come to paper by itself. */
export function hasFramesFromElsewhere(view: LiveView): boolean {
  return framesFromElsewhere(view).length > 0
}

/**
 * Lays pictures of them in their places on paper. Each comes into sight for its own, which a person should not see. A page
 * that prints itself stands still in the middle of its script meanwhile.
 */
export async function pictureFrames(view: LiveView): Promise<void> {
  const endsAt = performance.now() + longestMs
  const frameIds = framesFromElsewhere(view)
  const holderIds = new Set(frameIds.map((id) => view.frames.get(id)?.parentId as string))
  const askHolders = async (name: string) => {
    // The page or a frame may go meanwhile.
    for (const id of holderIds) await view.worlds.askHeld(name, id).catch(() => {})
  }
  for (const id of holderIds) await install(view, id).catch(() => {})
  await askHolders('beginFramePictures')
  for (const frameId of frameIds) await pictureFrame(view, frameId, endsAt).catch(() => {})
  await askHolders('endFramePictures')
  await askHolders('framesArePictured')
  await untilDrawn(view, view.targetId)
}

async function pictureFrame(view: LiveView, frameId: string, endsAt: number): Promise<void> {
  const { worlds } = view
  const around = framesAround(view, frameId)
  let screen: unknown
  let picture: string | undefined
  try {
    for (const id of around) {
      await install(view, view.frames.get(id)?.parentId)
      screen = await worlds.tellAround(id, 'openFrame', { screen }, held)
      if (!screen) return
    }
    while (
      performance.now() < endsAt &&
      (await worlds.tellAround(frameId, 'takeFramePicture', { screen, picture }, held)) === true
    ) {
      await Promise.all(framesWithin(view, frameId).map((id) => untilDrawn(view, id)))
      picture = await capture(view)
      if (picture === undefined) return
    }
  } finally {
    for (const id of around) await worlds.tellAround(id, 'closeFrame', {}, held)
  }
}

/** Those drawn by the page's own process hold others that are not. */
function framesFromElsewhere({ frames, session }: LiveView): readonly string[] {
  return frames.ids().filter((id) => {
    const frame = frames.get(id)
    const parent = frames.get(frame?.parentId ?? '')
    return parent?.session === session && !parent.isPdf && (frame?.isPdf || frame?.session !== session)
  })
}

/** From the outermost one of the page inwards. */
function framesAround({ frames, targetId }: LiveView, frameId: string): readonly string[] {
  const around: string[] = []
  for (let id = frames.get(frameId)?.parentId; id && id !== targetId; id = frames.get(id)?.parentId)
    around.unshift(id)
  return around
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

function install({ worlds }: LiveView, frameId: string | undefined): Promise<void> {
  return worlds.installOnce('frames_on_paper', () => readPageScript('frames_on_paper'), frameId)
}
