export const commonPartition = 'persist:default'

/**
 * Private pages share cookies and caches in memory while one of them is open. The engine keeps what a name has
 * gathered until the browser ends, so each private session has a name of its own.
 */
let privateSession = { name: '', openViews: 0 }

export function enterPrivateSession(): { readonly partition: string; leave(): void } {
  if (privateSession.openViews === 0)
    privateSession = { name: `private-${crypto.randomUUID()}`, openViews: 0 }
  const session = privateSession
  session.openViews++
  return { partition: session.name, leave: () => void session.openViews-- }
}
