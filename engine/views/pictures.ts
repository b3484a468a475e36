import type { Channels } from '../../host/channels.ts'
import { inTime } from '../../host/time_limit.ts'
import { pageViewCommands as commands } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'

interface PictureTakers {
  readonly offerPicture: (picture: Uint8Array) => string
  readonly handPictureToCore: (name: string, picture: Uint8Array) => void
}

/** The protocol waits for ever for a page that is not drawn. */
const limitMs = 5000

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

async function takePicture({ session }: LiveView): Promise<Uint8Array | undefined> {
  // A page that goes meanwhile gives none.
  const taking = session.send('Page.captureScreenshot', { format: 'png' }).catch(() => undefined)
  const answer = await inTime(limitMs, taking)
  return answer && Uint8Array.fromBase64(answer.data)
}
