import type { DownloadRequestOptions, DownloadState } from '../../protocol/downloads.ts'
import type { WritableDb } from '../runtime/database.ts'

/** How its server is asked. */
export interface DownloadManner extends Omit<DownloadRequestOptions, 'cookies'> {
  /** On this machine and its network only these are asked; any host when there is no list. */
  readonly localHosts?: readonly string[] | undefined
}

/** All that the core keeps of a download. What is there of its file lies under its id. */
export interface Download {
  readonly id: string
  readonly url: string
  readonly fileName: string
  readonly mimeType: string | null
  readonly totalBytes: number | null
  readonly receivedBytes: number
  readonly state: DownloadState
  readonly startedAtMs: number
  readonly endedAtMs: number | null
  readonly error: string | null
  readonly folder: string
  readonly localPath: string | null
  readonly fileStamp: string | null
  readonly validator: string | null
  readonly isRepeatable: 0 | 1
  readonly request: DownloadManner
}

const columns: Readonly<Record<keyof Download, string>> = {
  id: 'id',
  url: 'url',
  fileName: 'file_name',
  mimeType: 'mime_type',
  totalBytes: 'total_bytes',
  receivedBytes: 'received_bytes',
  state: 'state',
  startedAtMs: 'started_at_ms',
  endedAtMs: 'ended_at_ms',
  error: 'error',
  folder: 'folder',
  localPath: 'local_path',
  fileStamp: 'file_stamp',
  validator: 'validator',
  isRepeatable: 'is_repeatable',
  request: 'request',
}
const names = Object.keys(columns) as (keyof Download)[]
const selected = names.map((name) => `${columns[name]} AS ${name}`).join()
const write = `INSERT OR REPLACE INTO download (${Object.values(columns).join()}) VALUES (${names.map(() => '?').join()})`

export const activeStates: readonly DownloadState[] = ['inProgress', 'queued', 'paused']
/** What somebody may want to do something about comes first. */
const listedStates: readonly DownloadState[] = [...activeStates, 'failed', 'canceled', 'completed']
export const timeOf = ({ endedAtMs, startedAtMs }: DownloadOutline) => endedAtMs ?? startedAtMs

const outlineNames = [
  'id',
  'url',
  'fileName',
  'mimeType',
  'receivedBytes',
  'state',
  'startedAtMs',
  'endedAtMs',
] as const
const outlined = outlineNames.map((name) => `${columns[name]} AS ${name}`).join()
export type DownloadOutline = Pick<Download, (typeof outlineNames)[number]>

const byOrder = (one: DownloadOutline, other: DownloadOutline) =>
  listedStates.indexOf(one.state) - listedStates.indexOf(other.state) ||
  timeOf(other) - timeOf(one) ||
  (one.id < other.id ? 1 : -1)
const orderInSql = `CASE state ${listedStates.map((state, at) => `WHEN '${state}' THEN ${at}`).join(' ')} END,
  coalesce(ended_at_ms, started_at_ms) DESC, id DESC`

/** Those of private windows are only remembered. */
export class DownloadRecords {
  readonly #db: () => WritableDb
  readonly #private = new Map<string, Download>()

  constructor(db: () => WritableDb) {
    this.#db = db
  }

  get(id: string): Download | undefined {
    return this.#private.get(id) ?? this.#read('WHERE id = ?', id)[0]
  }

  add(download: Download, isPrivate: boolean): void {
    if (isPrivate) this.#private.set(download.id, download)
    else this.#write(download)
  }

  /** Nothing for one that has been deleted meanwhile. */
  change(id: string, changes: Partial<Download>): Download | undefined {
    const known = this.get(id)
    if (!known) return undefined
    const changed = { ...known, ...changes }
    if (this.#private.has(id)) this.#private.set(id, changed)
    else this.#write(changed)
    return changed
  }

  delete(id: string): void {
    if (!this.#private.delete(id)) this.#db().run('DELETE FROM download WHERE id = ?', id)
  }

  /** By state, and of each the newest first. */
  list(limit: number): Download[] {
    const newest = this.#read(`ORDER BY ${orderInSql} LIMIT ?`, limit)
    return [...this.#private.values(), ...newest].sort(byOrder).slice(0, limit)
  }

  /** Of these, in the order of `list`. */
  first(limit: number, outlines: readonly DownloadOutline[]): Download[] {
    const first = outlines.toSorted(byOrder).slice(0, limit)
    return first.flatMap(({ id }) => this.get(id) ?? [])
  }

  /** Of all, in no order, without what costs time to read. */
  outlines(): DownloadOutline[] {
    return [...this.#private.values(), ...this.#db().all<DownloadOutline>(`SELECT ${outlined} FROM download`)]
  }

  all(): Download[] {
    return [...this.#private.values(), ...this.#read('')]
  }

  privateIds(): string[] {
    return [...this.#private.keys()]
  }

  #read(where: string, ...values: (string | number)[]): Download[] {
    return this.#db()
      .all<Download & { request: string }>(`SELECT ${selected} FROM download ${where}`, ...values)
      .map((row) => ({ ...row, request: readRequest(row.request) }))
  }

  #write(download: Download): void {
    const { request, ...plain } = download
    const row = { ...plain, request: JSON.stringify(request, bytesAsText) }
    this.#db().run(write, ...names.map((name) => row[name]))
  }
}

function bytesAsText(_: string, value: unknown): unknown {
  return value instanceof Uint8Array ? value.toBase64() : value
}

function readRequest(text: string): Download['request'] {
  const { trustedCertificates, ...request } = JSON.parse(text)
  return {
    ...request,
    trustedCertificates: trustedCertificates.map(
      ({ host, certificateDer }: { host: string; certificateDer: string }) => ({
        host,
        certificateDer: Uint8Array.fromBase64(certificateDer),
      }),
    ),
  }
}
