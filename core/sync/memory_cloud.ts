import { SyncError } from '../../protocol/errors.ts'
import { fail } from '../runtime/answers.ts'
import type { Cloud, ReadUpTo } from './cloud.ts'

interface Frame {
  readonly place: number
  readonly content: Uint8Array
  /** A device that has read up to there knows what it holds. */
  readonly standsFor: number
}

interface Log {
  generation: string
  end: number
  frames: Frame[]
  isOff: boolean
}

/** The cloud of tests: as the real one behaves, without a network. */
export class MemoryCloud {
  readonly logs = new Map<string, Log>()
  limitBytes = Number.POSITIVE_INFINITY
  longestFrame = Number.POSITIVE_INFINITY
  /** How much the devices' clocks are behind. */
  aheadMs = 0
  #generations = 0

  /** `between` runs before each request: whoever wants to get in between, or to fail there. */
  device(between: () => void | Promise<void> = () => {}): Cloud {
    const log = (category: string) => {
      const known = this.logs.get(category)
      if (known) return known
      const made: Log = { generation: `${++this.#generations}`, end: 0, frames: [], isOff: false }
      this.logs.set(category, made)
      return made
    }
    const endOf = ({ generation, end }: Log): ReadUpTo => ({ generation, place: end })
    const isAt = (one: Log, { generation, place }: ReadUpTo) =>
      one.generation === generation && one.end === place && !one.isOff
    const add = (one: Log, content: Uint8Array, standsFor?: number) => {
      const place = ++one.end
      one.frames.push({ place, content, standsFor: standsFor ?? place })
    }
    const takeIn = (contents: readonly Uint8Array[], leaving: readonly Frame[] = []) => {
      const used = [...this.logs.values()].reduce((sum, { frames }) => sum + sizeOf(frames), 0)
      const added = contents.reduce((sum, { length }) => sum + length, 0) - sizeOf(leaving)
      if (added > 0 && used + added > this.limitBytes) fail(SyncError, SyncError.of.capacityExceeded())
    }
    return {
      traffic: { sent: 0, received: 0 },
      serverTime: () => Date.now() + this.aheadMs,
      begin: async () => {
        await between()
        return new Map(
          [...this.logs].map(([name, one]) => [
            name,
            { name, end: endOf(one), isOff: one.isOff, bytes: sizeOf(one.frames) },
          ]),
        )
      },
      async pull(category, from) {
        await between()
        const one = log(category)
        const after = from?.generation === one.generation ? from.place : 0
        const frames = one.frames.filter(({ place, standsFor }) => place > after && standsFor !== after)
        const page = frames.slice(0, 2)
        const isAll = page.length === frames.length
        const place = isAll ? one.end : (page.at(-1)?.place ?? one.end)
        return { frames: page, readUpTo: { generation: one.generation, place }, isAll, isOff: one.isOff }
      },
      takes: async (_, { length }) => length <= this.longestFrame,
      push: async (category, readUpTo, contents) => {
        await between()
        const one = log(category)
        if (!isAt(one, readUpTo)) return 'behind'
        takeIn(contents)
        for (const content of contents) add(one, content)
        await between()
        return endOf(one)
      },
      replace: async (category, readUpTo, contents, { knownAt, isLast }) => {
        await between()
        const one = log(category)
        if (!isAt(one, readUpTo)) return 'behind'
        const leaving = one.frames.filter(({ place }) => place <= knownAt)
        takeIn(contents, leaving)
        if (isLast) one.frames = one.frames.filter(({ place }) => place > knownAt)
        for (const content of contents) add(one, content, knownAt)
        await between()
        return endOf(one)
      },
      async remove(category, readUpTo, places) {
        await between()
        const one = log(category)
        if (!isAt(one, readUpTo)) return 'behind'
        one.frames = one.frames.filter(({ place }) => !places.includes(place))
        return 'removed'
      },
      async finish() {},
      clear: async (category) => {
        const generation = `${++this.#generations}`
        this.logs.set(category, { generation, end: 0, frames: [], isOff: true })
      },
      reopen: async (category) => {
        log(category).isOff = false
      },
    }
  }
}

export const sizeOf = (frames: readonly Frame[]) =>
  frames.reduce((sum, { content }) => sum + content.length, 0)
