import type { CDPSession, Protocol } from 'puppeteer-core'
import type { Channels } from '../../host/channels.ts'
import { inTime } from '../../host/time_limit.ts'
import { pageViewCommands as commands } from '../../protocol/page_views.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

interface PictureTakers {
  readonly offerPicture: (picture: Uint8Array) => string
  readonly handPictureToCore: (name: string, picture: Uint8Array) => void
}

/** The protocol waits for ever for a page that is not drawn. */
const limitMs = 5000
/** Far longer than a picture takes on a quiet machine, and short enough for whoever waits for one. */
const patienceMs = 500

/** Pictures of whole pages go to whoever needs them without a way through the window, where each would cost a frame. */
export function serveViewPictures(
  channels: Channels,
  viewOf: (viewId: number) => LiveView,
  { offerPicture, handPictureToCore }: PictureTakers,
): void {
  channels.serve(commands.takePicture, async ({ viewId }) => {
    const picture = await takePicture(viewOf(viewId))
    return picture && offerPicture(picture)
  })
  channels.serve(commands.handPictureToCore, async ({ viewId, name }) => {
    const picture = await takePicture(viewOf(viewId))
    if (picture) handPictureToCore(name, picture)
    return picture !== undefined
  })
}

async function takePicture(view: LiveView): Promise<Uint8Array | undefined> {
  const answer = await capture(view)
  return answer ? Uint8Array.fromBase64(answer) : undefined
}

/** In Base64. A page that goes meanwhile gives none. */
export async function capture(view: LiveView): Promise<string | undefined> {
  return (await inTime(limitMs, captureByOnlooker(view).catch(ignoreIfGone))) ?? undefined
}

/**
 * Whoever has told a page which size to take gets pictures of that size, also when the page is drawn smaller: it is then
 * repeated side by side. So somebody else takes them.
 */
async function captureByOnlooker({ session, targetId }: LiveView): Promise<string | undefined> {
  const onlooker = await session.connection()?.createSession({ targetId } as Protocol.Target.TargetInfo)
  if (!onlooker) return undefined
  try {
    const picture = onlooker.send('Page.captureScreenshot', { format: 'png' }).then(({ data }) => data)
    return (await inTime(patienceMs, picture)) ?? (await Promise.race([picture, firstFrame(onlooker)]))
  } finally {
    if (!onlooker.detached) await onlooker.detach().catch(ignoreIfGone)
  }
}

/**
 * Now and then the engine gives no picture of a page any more until that is loaded anew, though it draws the page. It
 * still films it.
 */
export async function firstFrame(onlooker: CDPSession): Promise<string> {
  const frame = new Promise<string>((resolve) =>
    onlooker.once('Page.screencastFrame', ({ data }) => resolve(data)),
  )
  await onlooker.send('Page.startScreencast', { format: 'png' })
  return frame
}
