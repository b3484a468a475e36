import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { dateFormat } from '../../l10n/date_format.ts'
import { appLocaleProvider, currentTranslations } from '../../l10n/l10n.ts'
import { appResumedProvider } from '../../platform/app_lifecycle.ts'
import { store } from '../../platform/store.ts'

interface TimeLabel {
  readonly label: string
  /** None once it stays as it is. */
  readonly changesAt?: Date
}

const minuteMs = 60_000
const hourMs = 60 * minuteMs

/** How long ago that was, the less exact the longer. */
export function relativeTimeLabel(then: Date, now: Date): TimeLabel {
  const texts = currentTranslations().browser.bookmarkHome.deviceTime
  const passedMs = now.getTime() - then.getTime()
  const after = (ms: number) => new Date(then.getTime() + ms)
  if (passedMs < minuteMs) {
    return {
      label: texts.justNow,
      changesAt: passedMs < 0 ? new Date(now.getTime() + minuteMs) : after(minuteMs),
    }
  }
  if (passedMs < hourMs) {
    const minutes = Math.floor(passedMs / minuteMs)
    return { label: texts.minutesAgo({ minutes }), changesAt: after((minutes + 1) * minuteMs) }
  }
  if (passedMs < 3 * hourMs) {
    const hours = Math.floor(passedMs / hourMs)
    return { label: texts.hoursAgo({ hours }), changesAt: after((hours + 1) * hourMs) }
  }
  const midnight = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)
  if (then >= midnight(0)) {
    return { label: then.getHours() < 12 ? texts.morning : texts.afternoon, changesAt: midnight(1) }
  }
  const locale = store.get(appLocaleProvider)
  const sinceMonday = (now.getDay() + 6) % 7
  const nextMonday = midnight(7 - sinceMonday)
  if (then >= midnight(-sinceMonday)) {
    return { label: dateFormat(locale, { weekday: 'short' }).format(then), changesAt: nextMonday }
  }
  if (then >= midnight(-sinceMonday - 7)) return { label: texts.lastWeek, changesAt: nextMonday }
  if (then.getFullYear() === now.getFullYear()) {
    const month = dateFormat(locale, { month: 'long' }).format(then)
    return { label: month, changesAt: new Date(now.getFullYear() + 1, 0) }
  }
  return { label: texts.earlier }
}

/** Changes by itself, with a timer for the next change alone. */
export function useRelativeTime(timeMs: number): string {
  const isResumed = useAtomValue(appResumedProvider)
  const [, setSeen] = useState(0)
  const { label, changesAt } = relativeTimeLabel(new Date(timeMs), new Date())
  const changesAtMs = changesAt?.getTime()
  useEffect(() => {
    if (!isResumed || changesAtMs === undefined) return
    const timer = setTimeout(() => setSeen(changesAtMs), changesAtMs - Date.now())
    return () => clearTimeout(timer)
  }, [isResumed, changesAtMs])
  return label
}
