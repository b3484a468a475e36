/*
 * Turns a touch drag past the top of a page into a reload, with a ring that shows how far the pull
 * has come. Pointer reports from the page tell where the finger is; the web view's overscroll
 * tells that the page can go no further, and starts the pull. The ring stands for a pull or its
 * reload under way, until the load ends or fails, or the tab goes out of sight.
 */
import { atom } from 'jotai'
import type { PointerReport } from '../../../../protocol/page_reports.ts'
import { store } from '../../../platform/store.ts'
import { preferenceStore } from '../../../settings/preferences/preference_store.ts'
import type { PagePlace } from '../../../webview/page_layer.ts'
import type { WebViewNews } from '../../../webview/web_view_events.ts'
import { isSceneAtRestProvider, workspaceDestinationProvider } from '../../scene/scene_state.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import styles from './pull_to_refresh.module.css'

/** How far a finger pulls the page until letting go loads it anew. */
const reloadDistance = 96

const tabInSightProvider = atom((get) => {
  const isInFront = get(isSceneAtRestProvider) && get(workspaceDestinationProvider) === 'fullscreen'
  return isInFront ? get(activeTabIdProvider) : undefined
})

/** A page that is pulled down beyond its top is loaded anew, when the person has switched that on. */
export function followPulls(tab: BrowserTabRuntime): Partial<WebViewNews> {
  let fingerY: number | undefined
  let pulledFromY: number | undefined
  let ring: HTMLElement | undefined
  let stopLooking = () => {}

  // Leaves fingerY as it is: a finger that is still down can begin another pull.
  const end = () => {
    stopLooking()
    pulledFromY = undefined
    ring?.remove()
    ring = undefined
  }
  const follow = ({ phase, pointer, screenY }: PointerReport) => {
    if (pointer !== 'touch') return
    const distance = pulledFromY === undefined ? 0 : screenY - pulledFromY
    fingerY = phase === 'down' || phase === 'move' ? screenY : undefined
    if (ring && phase === 'move') drawRing(ring, distance)
    if (!ring || fingerY !== undefined) return
    pulledFromY = undefined
    // Let go at 95 pixels, the ring goes at once; at 96 it stays and the page reloads.
    if (phase === 'cancel' || distance < reloadDistance) return end()
    ring.classList.add(styles.loading ?? '')
    void tab.navigation.reload()
  }

  return {
    onWebViewCreated(view) {
      view.onPageMessage('pointer', (report) => follow(report as PointerReport))
      tab.pageLifetime.addEventListener('abort', end)
    },
    onOverScrolled(_, __, y, ___, clampedY) {
      const place = tab.shownAt
      const isWanted = preferenceStore.read('webviewPullToRefreshEnabled')
      // A y above 0 is ruled out, so the bottom edge starts nothing. A ring already there keeps
      // later overscrolls from moving the start of the pull.
      if (!isWanted || !clampedY || y > 0 || fingerY === undefined || ring || !place) return
      pulledFromY = fingerY
      ring = openRing(place)
      // It would go on turning over the cards, or over another page.
      stopLooking = store.sub(tabInSightProvider, end)
    },
    onLoadStop: end,
    onReceivedError: end,
  }
}

function openRing({ left, top, width }: PagePlace): HTMLElement {
  const ring = document.createElement('div')
  ring.className = styles.ring ?? ''
  ring.dataset.testid = 'pull-to-refresh'
  ring.style.left = `${left + width / 2}px`
  ring.style.top = `${top}px`
  document.body.append(ring)
  return ring
}

function drawRing(ring: HTMLElement, distance: number): void {
  // A pull of 48 pixels gives 0.5: half opaque, moved down 4 pixels, turned 150 degrees. Past 96
  // it stays at 1.
  const reach = Math.min(Math.max(distance / reloadDistance, 0), 1)
  ring.style.opacity = String(reach)
  ring.style.transform = `translate(-50%, ${reach * 24 - 8}px) rotate(${reach * 300}deg)`
}
