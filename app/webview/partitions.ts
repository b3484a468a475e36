export const commonPartition = 'persist:default'

/**
 * Private tabs share cookies and caches in memory until the last of them closes, whether their pages are there or
 * sleep. The engine keeps what a name has gathered until the browser ends, so each private session has a name of its own.
 */
let privateSession = { name: '', members: 0 }
const endListeners: (() => void)[] = []

/** For whatever else private tabs share. */
export function onPrivateSessionEnd(listener: () => void): void {
  endListeners.push(listener)
}

export function enterPrivateSession(): { readonly partition: string; leave(): void } {
  if (privateSession.members === 0) privateSession = { name: `private-${crypto.randomUUID()}`, members: 0 }
  const session = privateSession
  session.members++
  const leave = () => {
    session.members--
    if (session.members === 0) for (const listener of endListeners) listener()
  }
  return { partition: session.name, leave }
}
