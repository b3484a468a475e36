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

let calls = 0

/** Gives them to the script in a frame. Answers whether there was anything. */
export async function findHiddenRoots(
  worlds: ViewWorlds,
  frameId: string,
  wanted: HiddenRoots,
): Promise<boolean> {
  // Frames are looked into side by side, and one that is done must not let go of what another still needs.
  const objectGroup = `hiddenRoots${++calls}`
  const asked = await worlds.askForElements(wanted.suspects, frameId, objectGroup)
  const { session, contextId: executionContextId, objectIds } = asked
  try {
    const found = await Promise.all(
      objectIds.map((objectId) =>
        findRoot(session, { executionContextId, objectGroup }, objectId, wanted).catch(ignoreIfGone),
      ),
    )
    return found.includes(true)
  } finally {
    await session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(ignoreIfGone)
  }
}

async function findRoot(
  session: CDPSession,
  place: Pick<Protocol.DOM.ResolveNodeRequest, 'executionContextId' | 'objectGroup'>,
  objectId: string,
  { kind, root }: HiddenRoots,
): Promise<boolean> {
  const { node } = await session.send('DOM.describeNode', { objectId })
  const hidden = node.shadowRoots?.find(({ shadowRootType }) => shadowRootType === kind)
  if (!hidden) return false
  const { backendNodeId } = hidden
  const { object } = await session.send('DOM.resolveNode', { ...place, backendNodeId })
  await session.send('Runtime.callFunctionOn', {
    objectId,
    functionDeclaration: `function (name, root) { return ${linkName}.answer(name, { element: this, root }) }`,
    arguments: [{ value: root }, { objectId: object.objectId as string }],
    awaitPromise: true,
  })
  return true
}
