import { pathToFileURL } from 'node:url'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const objectGroup = 'droppedDocuments'

/** The addresses of what a person has just dropped on a frame. A file that a script has made has none. */
export async function findDropped({ worlds }: LiveView, frameId: string): Promise<string[]> {
  const { session, objectIds } = await worlds.askForElements('droppedDocuments', frameId, objectGroup)
  const files = await Promise.all(objectIds.map((objectId) => session.send('DOM.getFileInfo', { objectId })))
  await session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(ignoreIfGone)
  return files.flatMap(({ path }) => (path ? pathToFileURL(path).href : []))
}
