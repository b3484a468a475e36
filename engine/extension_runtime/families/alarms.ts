import type { RunningExtension } from '../../../protocol/extension_runs.ts'
import type { HostFamily } from '../family.ts'

interface Alarm {
  readonly name: string
  /** In milliseconds, as `Date.now` counts them. */
  readonly scheduledTime: number
  readonly periodInMinutes?: number
}

interface AlarmCreateInfo {
  readonly when?: number
  readonly delayInMinutes?: number
  readonly periodInMinutes?: number
}

const alarmsKept = 'alarms'
const minuteMs = 60_000
/** A sleeping worker is not woken more often. */
const shortestMinutes = 0.5
/** The system's timers can't count further than some weeks. */
const longestTimerMs = 24 * 60 * minuteMs

/** Ours, as Chromium forgets them at its end. One that was missed rings at the next start. */
export const alarms: HostFamily = (runtime) => {
  const timers = new Map<string, NodeJS.Timeout>()
  const stop = (id: string) => {
    clearTimeout(timers.get(id))
    timers.delete(id)
  }
  const alarmsOf = ({ kept }: RunningExtension) => (kept[alarmsKept] as readonly Alarm[] | undefined) ?? []
  const keep = async (extension: RunningExtension, list: readonly Alarm[]) => {
    const kept = runtime.keep(extension, alarmsKept, list.length > 0 ? list : undefined)
    arm(extension)
    await kept
  }

  function arm(extension: RunningExtension): void {
    stop(extension.id)
    const next = Math.min(...alarmsOf(extension).map(({ scheduledTime }) => scheduledTime))
    if (next === Number.POSITIVE_INFINITY) return
    const waitMs = Math.min(Math.max(next - Date.now(), 0), longestTimerMs)
    timers.set(extension.id, setTimeout(ring, waitMs, extension).unref())
  }

  function ring(extension: RunningExtension): void {
    const now = Date.now()
    const due = alarmsOf(extension).filter(({ scheduledTime }) => scheduledTime <= now)
    const kept = alarmsOf(extension).flatMap((alarm) => {
      if (!due.includes(alarm)) return [alarm]
      const { periodInMinutes: period } = alarm
      return period === undefined ? [] : [{ ...alarm, scheduledTime: now + period * minuteMs }]
    })
    void keep(extension, kept).catch(() => {})
    for (const alarm of due) runtime.tell('alarms.onAlarm', [alarm], [extension.id])
  }

  runtime.onStarted(arm)
  runtime.onEnded(stop)

  return {
    async create({ extension }, first: string | AlarmCreateInfo | null, second?: AlarmCreateInfo) {
      const name = typeof first === 'string' ? first : ''
      const info = (typeof first === 'object' && first) || second || {}
      const { when, delayInMinutes, periodInMinutes } = info
      const delay = delayInMinutes ?? periodInMinutes
      if (when === undefined && delay === undefined)
        throw new Error('At least one of "when", "delayInMinutes" or "periodInMinutes" must be set.')
      const earliest = Date.now() + shortestMinutes * minuteMs
      const alarm: Alarm = {
        name,
        scheduledTime: Math.max(when ?? Date.now() + (delay ?? 0) * minuteMs, earliest),
        ...(periodInMinutes && { periodInMinutes: Math.max(periodInMinutes, shortestMinutes) }),
      }
      await keep(extension, [...alarmsOf(extension).filter((each) => each.name !== name), alarm])
    },
    get: ({ extension }, name: string | null) =>
      alarmsOf(extension).find((each) => each.name === (name ?? '')),
    getAll: ({ extension }) => alarmsOf(extension),
    async clear({ extension }, name: string | null) {
      const kept = alarmsOf(extension).filter((each) => each.name !== (name ?? ''))
      const wasThere = kept.length < alarmsOf(extension).length
      if (wasThere) await keep(extension, kept)
      return wasThere
    },
    async clearAll({ extension }) {
      const wereThere = alarmsOf(extension).length > 0
      await keep(extension, [])
      return wereThere
    },
  }
}
