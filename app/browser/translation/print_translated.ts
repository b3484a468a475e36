import { Printer } from 'lucide-react'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { pair } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { readAnew } from '../reader/reader/tab_readers.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import type { PageTranslation } from './page_translation.ts'
import { translationPhaseProvider } from './translated_tabs.ts'

/** Mostly there is nothing to wait for. */
const patienceMs = 200

/** How each that waits to be printed is printed at once. */
const waiting = new WeakMap<PageTranslation, () => void>()

/** Nobody sees on paper that the rest was still to come: it is translated first, unless the person doesn't want to wait. */
export async function printTranslated(
  tabId: string,
  translation: PageTranslation,
  print: () => void,
): Promise<void> {
  const isPaused = store.get(translationPhaseProvider) === 'paused'
  const printNow = waiting.get(translation)
  // They have been told that the rest doesn't come by itself. Else it is only a key that is held down.
  if (isPaused) return (printNow ?? print)()
  if (printNow) return
  const { promise: answered, resolve: answer } = Promise.withResolvers<boolean>()
  waiting.set(translation, () => answer(true))
  let endNotice = () => {}
  const timer = setTimeout(() => {
    endNotice = showBrowserToast(
      Printer,
      pair('整页翻译完后打印', 'Prints once the whole page is translated'),
      {
        stays: true,
        testId: 'page-translation-print',
        action: {
          label: pair('立即打印', 'Print Now'),
          testId: 'page-translation-print-now',
          onPressed: () => answer(true),
        },
        closeTestId: 'page-translation-print-cancel',
        onClosed: () => answer(false),
      },
    )
  }, patienceMs)
  const unfollow = store.sub(activeTabIdProvider, () => answer(false))
  // A page that goes answers nothing.
  const isWanted = await Promise.race([answered, translation.untilWhole()]).catch(() => false)
  clearTimeout(timer)
  unfollow()
  endNotice()
  waiting.delete(translation)
  if (!isWanted) return
  await readAnew(tabId)
  print()
}
