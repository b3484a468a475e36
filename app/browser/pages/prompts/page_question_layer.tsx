import { useAtomValue } from 'jotai'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { LayerStack } from '../../../design/overlays/LayerStack.tsx'
import { GlassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { appLocaleProvider } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { pageOf } from '../../tabs/tab_state.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { onSystemBack } from '../fullscreen/system_back.ts'

const stacks = new WeakMap<VexlanWebViewController, GlassModalStack>()

/**
 * What a page asks lies over that page alone and goes wherever it goes: behind other tabs it waits, as it was left, and
 * the window's bars can be used all the time.
 */
export function questionsOver(page: VexlanWebViewController, pageLifetime: AbortSignal): GlassModalStack {
  return stacks.getOrInsertComputed(page, () => openLayer(page, pageLifetime))
}

function openLayer(page: VexlanWebViewController, pageLifetime: AbortSignal): GlassModalStack {
  const stack = new GlassModalStack()
  const layer = document.createElement('div')
  const content = document.createElement('div')
  layer.append(content)
  const root = createRoot(content)
  // It has to know who has the keyboard before the first question takes it.
  flushSync(() => root.render(<QuestionLayer stack={stack} page={page} />))
  const end = store.sub(stack.entriesProvider, () => {
    const isAsking = stack.entries.length > 0
    page.cover(isAsking ? layer : undefined)
    // Whoever had the keyboard before the question may have been about to pass it on to the page.
    if (!isAsking)
      setTimeout(() => document.activeElement === document.body && isInFront(page) && page.focus(), 0)
  })
  pageLifetime.addEventListener('abort', () => {
    end()
    root.unmount()
  })
  return stack
}

function QuestionLayer({
  stack,
  page,
}: {
  readonly stack: GlassModalStack
  readonly page: VexlanWebViewController
}) {
  useAtomValue(appLocaleProvider)
  return (
    <LayerStack stack={stack} onCoveredChange={page.setInert}>
      {undefined}
    </LayerStack>
  )
}

function isInFront(page: VexlanWebViewController): boolean {
  return findTab(store.get(activeTabIdProvider) ?? '')?.page === page
}

/** Whether the page has asked something, which the press of Back has answered. */
export function answerByBack(page: VexlanWebViewController): boolean {
  return stacks.get(page)?.handleBack() ?? false
}

onSystemBack('pageQuestion', () => {
  const tab = findTab(store.get(activeTabIdProvider) ?? '')
  return !!tab?.page && pageOf(tab.state) === 'webView' && answerByBack(tab.page)
})
