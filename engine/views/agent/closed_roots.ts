import type { CDPSession } from 'puppeteer-core'
import { ignoreIfGone } from '../ignore_if_gone.ts'
import { linkName, type ViewWorlds } from '../page_world.ts'

const objectGroup = 'agentRoots'

/** Gives the script in a frame what components hide from every script. Answers whether there was anything. */
export async function findClosedRoots(worlds: ViewWorlds, frameId: string): Promise<boolean> {
  const { session, contextId, objectIds } = await worlds.askForElements('agentSuspects', frameId, objectGroup)
  try {
    const found = await Promise.all(
      objectIds.map((objectId) => findRoot(session, contextId, objectId).catch(ignoreIfGone)),
    )
    return found.includes(true)
  } finally {
    await session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(ignoreIfGone)
  }
}

async function findRoot(session: CDPSession, executionContextId: number, objectId: string): Promise<boolean> {
  const { node } = await session.send('DOM.describeNode', { objectId })
  const closed = node.shadowRoots?.find(({ shadowRootType }) => shadowRootType === 'closed')
  if (!closed) return false
  const { backendNodeId } = closed
  const { object } = await session.send('DOM.resolveNode', { backendNodeId, executionContextId, objectGroup })
  await session.send('Runtime.callFunctionOn', {
    objectId,
    functionDeclaration: `function (root) { return ${linkName}.answer('agentRoot', { element: this, root }) }`,
    arguments: [{ objectId: object.objectId as string }],
    awaitPromise: true,
  })
  return true
}
