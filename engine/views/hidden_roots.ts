import type { CDPSession, Protocol } from 'puppeteer-core'
import { ignoreIfGone } from './ignore_if_gone.ts'
import { linkName, type ViewWorlds } from './page_world.ts'

/** What our script in a frame answers with the elements to look into, and what it is told of each root. */
interface HiddenRoots {
  readonly kind: Protocol.DOM.ShadowRootType
  readonly suspects: string
  readonly root: string
}

/** What components hide from every script. */
export const closedRoots: HiddenRoots = { kind: 'closed', suspects: 'agentSuspects', root: 'agentRoot' }
/** The buttons that the engine itself draws on a film. */
export const mediaControls: HiddenRoots = {
  kind: 'user-agent',
  suspects: 'mediaWithKeyboard',
  root: 'mediaControls',
}

/** Gives them to the script in a frame. Answers whether there was anything. */
export async function findHiddenRoots(
  worlds: ViewWorlds,
  frameId: string,
  wanted: HiddenRoots,
): Promise<boolean> {
  const objectGroup = wanted.root
  const { session, contextId, objectIds } = await worlds.askForElements(wanted.suspects, frameId, objectGroup)
  try {
    const found = await Promise.all(
      objectIds.map((objectId) => findRoot(session, contextId, objectId, wanted).catch(ignoreIfGone)),
    )
    return found.includes(true)
  } finally {
    await session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(ignoreIfGone)
  }
}

async function findRoot(
  session: CDPSession,
  executionContextId: number,
  objectId: string,
  { kind, root: objectGroup }: HiddenRoots,
): Promise<boolean> {
  const { node } = await session.send('DOM.describeNode', { objectId })
  const hidden = node.shadowRoots?.find(({ shadowRootType }) => shadowRootType === kind)
  if (!hidden) return false
  const { backendNodeId } = hidden
  const { object } = await session.send('DOM.resolveNode', { backendNodeId, executionContextId, objectGroup })
  await session.send('Runtime.callFunctionOn', {
    objectId,
    functionDeclaration: `function (name, root) { return ${linkName}.answer(name, { element: this, root }) }`,
    arguments: [{ value: objectGroup }, { objectId: object.objectId as string }],
    awaitPromise: true,
  })
  return true
}
