import type { ReadUpTo, ServiceCategory } from '../../protocol/sync_service.ts'

export type { ReadUpTo }
export type CloudCategory = ServiceCategory

export interface PulledFrames {
  readonly frames: readonly { readonly place: number; readonly content: Uint8Array }[]
  /** To be stored in one transaction with what the frames have brought. */
  readonly readUpTo: ReadUpTo
  /** Otherwise there is more: pull again from there. */
  readonly isAll: boolean
  /** Somebody has cleared the category: it takes nothing until it is switched on again. */
  readonly isOff: boolean
}

/** What a run needs of the cloud. Everything is sealed and opened on the way; failures are of `SyncError`. */
export interface Cloud {
  /** Where each category ends, in one question: whoever has read that far has nothing to pull. New ones are missing. `givenUp` ends what the run asks. */
  begin(deviceName: string, givenUp?: AbortSignal): Promise<ReadonlyMap<string, CloudCategory>>
  /** Another generation than the one asked for says that all was read from the start, and is to be sent anew. */
  pull(category: string, from: ReadUpTo | undefined): Promise<PulledFrames>
  /** Whether such a frame is not too large for it. */
  takes(category: string, content: Uint8Array): Promise<boolean>
  /** 'behind' when something came after `readUpTo`: pull, and once more. */
  push(category: string, readUpTo: ReadUpTo, contents: readonly Uint8Array[]): Promise<ReadUpTo | 'behind'>
  /**
   * Puts new frames in the place of all up to `knownAt`, which go with the last portion. They may hold nothing that the
   * old ones didn't: devices that have read those are not given them.
   */
  replace(
    category: string,
    readUpTo: ReadUpTo,
    contents: readonly Uint8Array[],
    portion: { readonly knownAt: number; readonly isLast: boolean },
  ): Promise<ReadUpTo | 'behind'>
  remove(category: string, readUpTo: ReadUpTo, places: readonly number[]): Promise<'removed' | 'behind'>
  /** The run has come to its end: other devices see when. */
  finish(): Promise<void>
  /** Removes the category's frames and switches it off for every device. */
  clear(category: string): Promise<void>
  reopen(category: string): Promise<void>
  /** As the last `begin` has measured it. */
  serverTime(): number
  /** Bytes since the last `begin`. */
  readonly traffic: { readonly sent: number; readonly received: number }
}
