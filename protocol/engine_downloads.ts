/** A file that the engine is saving for a page: what the host tells the core of it. */
export interface EngineDownload {
  /** Where it is once it is whole. Until then it grows under `growingFile`. */
  readonly file: string
  /** `kept`: the window has taken it for itself, and it is no download any more. */
  readonly state: 'inProgress' | 'completed' | 'canceled' | 'kept'
  readonly receivedBytes: number
  /** None when the server doesn't say. */
  readonly totalBytes?: number | undefined
  /** How to go on without the engine. None for what only the page can give. */
  readonly source?: { readonly validator?: string | undefined }
}

export const growingFile = (file: string) => `${file}.crdownload`

/** `ends`: the browser closes, and the engine breaks off whatever it saves. */
export interface SavingNews {
  readonly saving: EngineDownload | 'ends'
}

/** What the core asks the host. */
export type DownloadWish =
  /** What has come until then is deleted, but for other links to it. */
  | { readonly stopSaving: string }
  /** The files that a person may open: these and no others. */
  | { readonly openable: string; readonly isThere: boolean }

type Headers = Readonly<Record<string, string | readonly string[] | undefined>>

/** The bytes that are saved are not those that are sent, nor as many. */
export function isEncoded({ 'content-encoding': encoding = 'identity' }: Headers): boolean {
  return encoding !== 'identity'
}

/** By a server's answer, with names in small letters. Only a strong one tells two versions apart byte by byte. */
export function validatorOf(headers: Headers): string | undefined {
  const { etag, 'last-modified': modified, date } = headers
  if (isEncoded(headers)) return undefined
  if (typeof etag === 'string') return etag.startsWith('"') ? etag : undefined
  if (typeof modified !== 'string' || typeof date !== 'string') return undefined
  // A file that was changed a moment ago may change once more in the same second.
  return Date.parse(date) - Date.parse(modified) >= 60_000 ? modified : undefined
}
