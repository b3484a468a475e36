import { setImmediate as pause } from 'node:timers/promises'
import { SyncError } from '../../protocol/errors.ts'
import { fail } from '../runtime/answers.ts'
import type { Database } from '../runtime/database.ts'
import { adoptServerTime } from './clock.ts'
import type { Cloud, CloudCategory, PulledFrames, ReadUpTo } from './cloud.ts'
import {
  type SharedData,
  type SyncCategory,
  type SyncedDevice,
  syncCategories,
  withoutNoting,
} from './shared_data.ts'

/** What frames of this version hold. Older browsers keep fields that they don't know; a new kind of records is a new version. */
const versions: Readonly<Record<SyncCategory, number>> = {
  bookmarks: 1,
  settings: 1,
  history: 1,
  tabs: 1,
  extensions: 1,
  ai_threads: 1,
  ai_images: 1,
}

/** So few at once that other calls are answered in between. */
const step = 100
const longestFrame = 512 * 1024
/** For less, frames are not made anew. */
const leastWaste = 256 * 1024

export interface RunProgress {
  phase:
    | 'idle'
    | 'preparing'
    | 'pulling'
    | 'applying'
    | 'encoding'
    | 'uploading'
    | 'checkpointing'
    | 'finalizing'
  framesSent: number
  framesToSend: number
  isCheckpoint: boolean
}

export interface RunResult {
  readonly framesSent: number
  readonly framesReceived: number
  readonly applied: number
}

interface RunOptions extends SyncedDevice {
  readonly db: Database
  readonly cloud: Cloud
  readonly shared: readonly SharedData[]
  readonly account: string
  readonly isOff: (category: SyncCategory) => boolean
  /** Somebody has cleared it in the cloud. */
  readonly switchOff: (category: SyncCategory) => void
  /** Something of these has changed here. */
  readonly tell: (changed: ReadonlySet<SharedData>) => void
  readonly signal: AbortSignal
}

interface Frame {
  readonly content: Uint8Array
  readonly records: ReadonlyMap<SharedData, readonly unknown[]>
  readonly count: number
}

/**
 * Reads what others have changed, joins it with what stands here, and only then sends. Each step is one transaction that
 * also notes how far it has come: wherever a run is torn off, the next one goes on from there.
 */
export class SyncRun {
  readonly progress: RunProgress = { phase: 'preparing', framesSent: 0, framesToSend: 0, isCheckpoint: false }
  readonly #options: RunOptions
  readonly #result = { framesSent: 0, framesReceived: 0, applied: 0 }
  #changed = new Set<SharedData>()

  constructor(options: RunOptions) {
    this.#options = options
  }

  async run(): Promise<RunResult> {
    const { db, cloud, shared, account, deviceName, isOff } = this.#options
    const ends = await cloud.begin(deviceName, this.#options.signal)
    this.#options.signal.throwIfAborted()
    db.transaction(() => {
      adoptServerTime(db, cloud.serverTime())
      join(db, account, shared)
      for (const data of shared) if (!isOff(data.category)) data.prepare?.(db, this.#options)
    })
    const failures: unknown[] = []
    for (const category of syncCategories.filter((each) => !isOff(each))) {
      try {
        await this.#bringTogether(category, ends.get(category))
      } catch (error) {
        if (!concernsOneCategory(error)) throw error
        failures.push(error)
      } finally {
        if (this.#changed.size > 0) this.#options.tell(this.#changed)
        this.#changed = new Set()
      }
    }
    if (failures.length > 0) throw failures[0]
    this.progress.phase = 'finalizing'
    db.run('UPDATE sync_state SET is_joining = 0 WHERE is_joining = 1')
    await cloud.finish()
    return this.#result
  }

  async #bringTogether(category: SyncCategory, end: CloudCategory | undefined): Promise<void> {
    const shared = this.#options.shared.filter((data) => data.category === category)
    if (shared.length === 0) return
    if (end?.isOff) return this.#options.switchOff(category)
    if (!isAt(this.#place(category), end?.end) && !(await this.#pull(category, shared))) return
    // First, or a full cloud would take nothing, and nothing would ever leave it.
    await this.#makeRoom(category, shared)
    while (!(await this.#push(category, shared))) if (!(await this.#pull(category, shared))) return
    await this.#compact(category, shared, end?.bytes)
  }

  /** Answers false when the category has been cleared meanwhile. */
  async #pull(category: SyncCategory, shared: readonly SharedData[]): Promise<boolean> {
    const { db, cloud } = this.#options
    for (;;) {
      this.progress.phase = 'pulling'
      const known = this.#place(category)
      const { frames, readUpTo, isAll, isOff } = await cloud.pull(category, known)
      if (isOff) this.#options.switchOff(category)
      if (isOff) return false
      this.progress.phase = 'applying'
      // First, so that what the frames hold already isn't sent once more.
      if (known && known.generation !== readUpTo.generation)
        db.transaction(() => forgetPlace(db, category, shared))
      for (const frame of frames) await this.#merge(category, shared, frame)
      this.#result.framesReceived += frames.length
      withoutNoting(db, () => {
        if (isAll && isJoining(db)) for (const data of shared) data.joinEqual?.(db)
        for (const data of shared) data.settle?.(db)
        notePlace(db, category, readUpTo)
      })
      if (isAll) return true
    }
  }

  async #merge(
    category: SyncCategory,
    shared: readonly SharedData[],
    { place, content }: PulledFrames['frames'][number],
  ): Promise<void> {
    const { db } = this.#options
    const { version, ...kinds } = JSON.parse(new TextDecoder().decode(content)) as Record<
      string,
      unknown[]
    > & {
      version: number
    }
    if (version > versions[category]) {
      const supportedVersion = versions[category]
      fail(
        SyncError,
        SyncError.of.upgradeRequired({ domain: category, remoteVersion: version, supportedVersion }),
      )
    }
    for (const data of shared) {
      const records = kinds[data.kind] ?? []
      for (let at = 0; at < records.length; at += step) {
        const portion = records.slice(at, at + step)
        const applied = withoutNoting(db, () => data.merge(db, portion, place))
        if (applied > 0) this.#changed.add(data)
        this.#result.applied += applied
        await this.#pause()
      }
    }
  }

  /** Answers false when others have sent something since this device has read. */
  async #push(category: SyncCategory, shared: readonly SharedData[]): Promise<boolean> {
    const { db, cloud } = this.#options
    const unsent = shared.reduce((sum, data) => sum + data.countUnsent(db), 0)
    if (unsent === 0) return true
    this.progress.phase = 'encoding'
    for await (const frame of this.#frames(category, shared, 'unsent')) {
      const place = this.#place(category)
      if (!place) throw new Error(`${category} is sent before it was read`)
      this.progress.phase = 'uploading'
      const left = shared.reduce((sum, data) => sum + data.countUnsent(db), 0)
      this.progress.framesToSend = this.progress.framesSent + Math.ceil(left / Math.max(1, frame.count))
      const readUpTo = frame.count === 0 ? place : await cloud.push(category, place, [frame.content])
      if (readUpTo === 'behind') return false
      db.transaction(() => {
        for (const [data, records] of frame.records) data.markSent(db, records, readUpTo.place)
        notePlace(db, category, readUpTo)
      })
      this.progress.framesSent++
      if (frame.count > 0) this.#result.framesSent++
      await this.#pause()
    }
    return true
  }

  async #makeRoom(category: SyncCategory, shared: readonly SharedData[]): Promise<void> {
    const { db, cloud } = this.#options
    for (const data of shared) {
      const place = this.#place(category)
      const places = data.unneededFrames?.(db) ?? []
      if (!place || places.length === 0) continue
      const readUpTo = await cloud.replace(category, place, [], places)
      if (readUpTo === 'behind') return
      db.transaction(() => {
        data.forgetFrames?.(db, places)
        notePlace(db, category, readUpTo)
      })
    }
  }

  /** New frames for old ones, once the log has grown to twice what it needs. */
  async #compact(
    category: SyncCategory,
    shared: readonly SharedData[],
    bytes: number | undefined,
  ): Promise<void> {
    const { db, cloud } = this.#options
    const place = this.#place(category)
    if (!place) return
    if (shared.some((data) => data.unneededFrames)) return
    const sql = 'SELECT usual_bytes AS bytes FROM sync_place WHERE category = ?'
    const usual = db.get<{ bytes: number | null }>(sql, category)?.bytes ?? undefined
    if (usual === undefined && bytes !== undefined)
      db.run('UPDATE sync_place SET usual_bytes = ? WHERE category = ?', bytes, category)
    const isWasteful =
      usual !== undefined && (usual < 0 || (bytes !== undefined && bytes > 2 * usual + leastWaste))
    if (!isWasteful && !shared.some((data) => data.mustForget?.(db))) return
    this.progress.phase = 'checkpointing'
    this.progress.isCheckpoint = true
    const frames = await Array.fromAsync(this.#frames(category, shared, 'all'))
    const contents = frames.filter(({ count }) => count > 0).map(({ content }) => content)
    const readUpTo = await cloud.replace(category, place, contents)
    this.progress.isCheckpoint = false
    // Somebody else was faster; it will be due again.
    if (readUpTo === 'behind') return
    db.transaction(() => {
      for (const data of shared) data.hasForgotten?.(db)
      notePlace(db, category, readUpTo)
      db.run('UPDATE sync_place SET usual_bytes = NULL WHERE category = ?', category)
    })
  }

  async *#frames(category: SyncCategory, shared: readonly SharedData[], which: 'unsent' | 'all') {
    const { db } = this.#options
    let frame = new NewFrame(versions[category])
    for (const data of shared) {
      let last: unknown
      for (;;) {
        const records = data[which](db, last, step)
        if (records.length === 0) break
        last = records.at(-1)
        for (const record of records) {
          frame.add(data, record)
          if (frame.length < longestFrame && !data.unneededFrames) continue
          yield frame.finish()
          frame = new NewFrame(versions[category])
        }
        await this.#pause()
      }
    }
    if (!frame.isEmpty) yield frame.finish()
  }

  #place(category: SyncCategory): ReadUpTo | undefined {
    const sql = 'SELECT generation, place FROM sync_place WHERE category = ?'
    return this.#options.db.get<ReadUpTo>(sql, category)
  }

  async #pause(): Promise<void> {
    await pause()
    this.#options.signal.throwIfAborted()
  }
}

class NewFrame {
  readonly #version: number
  readonly #records = new Map<SharedData, unknown[]>()
  readonly #texts = new Map<string, string[]>()
  #count = 0
  length = 0

  constructor(version: number) {
    this.#version = version
  }

  get isEmpty(): boolean {
    return this.#records.size === 0
  }

  add(data: SharedData, record: unknown): void {
    listIn(this.#records, data).push(record)
    const packed = data.pack(record)
    // Nothing to tell: it stays on this device.
    if (packed === undefined) return
    const text = JSON.stringify(packed)
    listIn(this.#texts, data.kind).push(text)
    this.length += text.length
    this.#count++
  }

  finish(): Frame {
    const kinds = [...this.#texts].map(([kind, texts]) => `,${JSON.stringify(kind)}:[${texts}]`)
    const content = new TextEncoder().encode(`{"version":${this.#version}${kinds.join('')}}`)
    return { content, records: this.#records, count: this.#count }
  }
}

function listIn<K, V>(map: Map<K, V[]>, key: K): V[] {
  const known = map.get(key)
  if (known) return known
  const list: V[] = []
  map.set(key, list)
  return list
}

function notePlace(db: Database, category: SyncCategory, { generation, place }: ReadUpTo): void {
  db.run(
    `INSERT INTO sync_place (category, generation, place) VALUES (?, ?, ?)
      ON CONFLICT DO UPDATE SET generation = excluded.generation, place = excluded.place`,
    ...[category, generation, place],
  )
}

/** Nobody has sent anything yet to a category that the cloud doesn't know. */
function isAt(place: ReadUpTo | undefined, end: ReadUpTo | undefined): boolean {
  if (!place) return false
  return end ? place.generation === end.generation && place.place === end.place : place.place === 0
}

/** It is read from the start, and all that stands here is sent. */
export function forgetPlace(db: Database, category: SyncCategory, shared: readonly SharedData[]): void {
  db.run('DELETE FROM sync_place WHERE category = ?', category)
  for (const data of shared) if (data.category === category) data.sendAnew(db)
}

function isJoining(db: Database): boolean {
  return db.get<{ is_joining: number }>('SELECT is_joining FROM sync_state')?.is_joining === 1
}

/** For an account that it doesn't know, a device is new: it brings all it has, and hears all there is. */
function join(db: Database, account: string, shared: readonly SharedData[]): void {
  if (
    db.run('UPDATE sync_state SET account = ?1, is_joining = 1 WHERE account IS NOT ?1', account).changes ===
    0
  )
    return
  db.run('DELETE FROM sync_place')
  withoutNoting(db, () => {
    for (const data of shared) {
      data.forgetRemoved(db)
      data.sendAnew(db)
    }
  })
}

/** The other categories are none the worse for it. */
function concernsOneCategory(error: unknown): boolean {
  const { type, value } = error as { type?: unknown; value?: { tag?: string } }
  return type === SyncError && ['upgradeRequired', 'capacityExceeded'].includes(value?.tag ?? '')
}
