import { ClipboardCopy, Copy, CopyPlus } from 'lucide-react'
import { decodedPart } from '../../../../protocol/decoded_address.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { showOperationFailedModal } from '../../../design/overlays/action_errors.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { isWebAddress } from '../../../platform/link_checks.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { openTab } from '../../workspace/workspace.ts'

/** Whoever copies one of these wants to write or call there, which no field takes with the scheme before it. */
const copiedWithoutScheme: Readonly<Record<string, () => string>> = {
  'mailto:': () => pair('复制电子邮件地址', 'Copy Email Address'),
  'tel:': () => pair('复制电话号码', 'Copy Phone Number'),
}

export function linkEntries(tab: BrowserTabRuntime, url: string): readonly MenuEntry[] {
  const texts = currentTranslations().browser.workspace
  const key = 'browser-link-context'
  const enabled = isWebAddress(url)
  const { protocol = '', pathname = '' } = URL.parse(url) ?? {}
  const titleWithoutScheme = copiedWithoutScheme[protocol]?.()
  const copied = titleWithoutScheme ? decodedPart(pathname) : url
  const open = (focus: boolean) => () => openBeside(tab, url, focus)
  return [
    {
      id: `${key}-copy`,
      title: titleWithoutScheme ?? texts.copyLink,
      icon: ClipboardCopy,
      onSelected: () => navigator.clipboard.writeText(copied),
    },
    {
      id: `${key}-open-foreground`,
      title: texts.openInNewTab,
      icon: CopyPlus,
      enabled,
      onSelected: open(true),
    },
    {
      id: `${key}-open-background`,
      title: texts.openInBackgroundTab,
      titleMaxLines: 2,
      icon: Copy,
      enabled,
      onSelected: open(false),
    },
  ]
}

export async function openBeside(tab: BrowserTabRuntime, url: string, focus: boolean): Promise<void> {
  const opened = await openTab({ windowId: tab.state.windowId, url, focus, openerTabId: tab.id })
  if (opened.outcome !== 'failure') return
  const { createTabFailedMessage: message } = currentTranslations().browser.workspace
  await showOperationFailedModal({ message, error: opened.error })
}
