import { Info, Undo2 } from 'lucide-react'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { pair } from '../../../l10n/l10n.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import type { LeftPage } from './left_pages.ts'

/** The first document of a tab that has been restored. */
interface FirstDocument {
  /** In the tab's history. */
  readonly place: number | undefined
  /** What the tab has kept of it. */
  readonly page: LeftPage | undefined
  /** It has the address of the step before it. */
  readonly isStepBefore: boolean
  /** The server has answered with an error. */
  readonly isRefused: boolean
  /** All other steps of the tab. */
  readonly left: readonly LeftPage[]
}

/**
 * What has answered to a form can only be asked for without it. A server that wants what was sent refuses, or sends the
 * tab to the form, and only the person may send that again.
 */
export function tellOfLostAnswer(
  { navigation, isPageShown }: BrowserTabRuntime,
  { place, page, isStepBefore, isRefused, left }: FirstDocument,
): void {
  if (page?.isAnswer && isStepBefore && !isRefused) {
    // Its address shows the form, as if nothing had ever been sent.
    const message = pair(
      '此表单已经提交过，提交后的页面已不在',
      'You have already sent this form. The page after it is gone',
    )
    if (isPageShown) showBrowserToast(Info, message, { testId: 'form-already-sent' })
    return
  }
  const isSentBack = !page && isStepBefore
  const wanted = isSentBack ? left.find((each) => each.place === place) : page
  if (!wanted?.isAnswer || !(isSentBack || isRefused) || !navigation.canGo(-1)) return
  navigation.go(-1)
  const message = pair(
    '之后的页面需要重新提交此表单才能打开',
    'Send this form again to get to the page after it',
  )
  if (isPageShown) showBrowserToast(Undo2, message)
}
