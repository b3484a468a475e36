import type { CDPSession, Protocol } from 'puppeteer-core'

let calls = 0

/**
 * Calls a function in the page's own world of a frame, whatever the page's policy says. With the protocol's `Runtime`
 * domain off, the engine names only isolated worlds: a node that both see leads from one to the other.
 */
export async function runInPageWorld(
  session: CDPSession,
  isolatedContextId: number,
  functionDeclaration: string,
  values: readonly unknown[] = [],
): Promise<Protocol.Runtime.CallFunctionOnResponse> {
  const objectGroup = `vexlanPageWorld${++calls}`
  const { result } = await session.send('Runtime.evaluate', {
    expression: 'document',
    contextId: isolatedContextId,
    objectGroup,
  })
  const { node } = await session.send('DOM.describeNode', { objectId: result.objectId as string })
  const { object } = await session.send('DOM.resolveNode', { backendNodeId: node.backendNodeId, objectGroup })
  try {
    return await session.send('Runtime.callFunctionOn', {
      objectId: object.objectId as string,
      functionDeclaration,
      arguments: values.map((value) => ({ value })),
      awaitPromise: true,
      returnByValue: true,
    })
  } finally {
    await session.send('Runtime.releaseObjectGroup', { objectGroup })
  }
}
