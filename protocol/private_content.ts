/**
 * What only the window may read: bytes, which can be read once, or a file, which can be read until the window loads
 * anew, also in parts (`?from=1000&to=2000`, without the last).
 */
export type PrivateContent = Uint8Array | { readonly file: string }

/** What the host gives the core, before the window tells it what to do with it. */
export interface HandedFile {
  readonly name: string
  readonly file: Uint8Array
}

/** A file on this computer that the core may read, by the token that the window has for it. */
export interface ChosenFile {
  readonly chosen: string
  readonly path: string
  readonly name: string
}

const folder = '/private/'

/** Whoever knows the path of a private content can read it, so nobody can guess one. */
export function newPrivatePath(): string {
  return folder + crypto.getRandomValues(new Uint8Array(32)).toHex()
}

export const isPrivatePath = (path: string) => path.startsWith(folder)
