import type { CDPSession } from 'puppeteer-core'

interface Asked {
  readonly session: CDPSession
  /** The engine's handle of the frame's root element. */
  readonly rootId: string
  /** A global name. */
  readonly type: string
  /** To let go of everything at once. */
  readonly objectGroup: string
}

/**
 * All that a page has of a type in one frame, in the document or not, as the engine's handle of an array. The engine clears
 * its memory for that, which takes a moment: it is for pages that nobody sees.
 */
export async function findPageObjects({
  session,
  rootId,
  type,
  objectGroup,
}: Asked): Promise<string | undefined> {
  // Our scripts have types of their own: those of the page are reached through its root element.
  const { node } = await session.send('DOM.describeNode', { objectId: rootId })
  const { backendNodeId } = node
  const { object } = await session.send('DOM.resolveNode', { backendNodeId, objectGroup })
  const { result } = await session.send('Runtime.callFunctionOn', {
    objectId: object.objectId as string,
    functionDeclaration: `function () { return this.ownerDocument.defaultView.${type}?.prototype }`,
    objectGroup,
  })
  if (result.objectId === undefined) return undefined
  const prototypeObjectId = result.objectId
  const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId, objectGroup })
  return objects.objectId
}
