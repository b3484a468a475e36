import { useAtomValue } from 'jotai'
import { memo, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ErrorGuard } from '../../design/guard/ErrorGuard.tsx'
import { GuardedParts } from '../../design/guard/GuardedParts.tsx'
import { useMotionStyle } from '../../design/motion/motion.ts'
import { hasPrivateLookProvider } from '../../design/overlays/private_look.ts'
import { WorkspaceGlowBackdrop } from '../../design/surface/glow_backdrops.tsx'
import { whenIdleAfterFirstPage } from '../../platform/first_page.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import '../chrome/page_scrolling.ts'
import './scene_back.ts'
import { BottomBar } from '../chrome/BottomBar.tsx'
import { DesktopToolbar } from '../chrome/DesktopToolbar.tsx'
import { ImmersiveOverlay } from '../chrome/immersive/ImmersiveOverlay.tsx'
import { immersiveModeProvider } from '../chrome/immersive/immersive_mode.ts'
import { TitleBar } from '../chrome/TitleBar.tsx'
import { Overview } from '../overview/Overview.tsx'
import { windowPager } from '../overview/overview_windows.ts'
import { isMakingWindow } from '../overview/window_pager/window_pager.ts'
import { followSystemBack } from '../pages/fullscreen/system_back.ts'
import { tabGesturePolicyProvider } from '../reader/presentation/presentation.ts'
import {
  activeTabIdProvider,
  activeWindowProvider,
  isAddressAwaitedProvider,
} from '../workspace/workspace.ts'
import { returnKeyboardFromBars } from './keyboard_of_bars.ts'
import { replacePagesOnCards } from './page_on_card.ts'
import styles from './Scene.module.css'
import { SceneBars } from './SceneBars.tsx'
import { followSceneGestures } from './scene_gestures.ts'
import { sceneOverlays } from './scene_overlays.ts'
import { isSceneAtRestProvider, stagedTabIdsProvider, workspaceDestinationProvider } from './scene_state.ts'
import { isOverviewSeenProvider, stage } from './stage.ts'
import { TabSurface } from './TabSurface.tsx'
import { showUnseenPages } from './unseen_pages.ts'

stage.open()

/** The whole workspace: the overview, the tabs in front of it, and the bars. */
export function Scene() {
  const window = useAtomValue(activeWindowProvider)
  const tabId = useAtomValue(activeTabIdProvider)
  const tabIds = useAtomValue(stagedTabIdsProvider)
  const isDesktop = useAtomValue(desktopLayoutProvider)
  const destination = useAtomValue(workspaceDestinationProvider)
  const isOverview = destination === 'overview'
  const isMoving = !useAtomValue(isSceneAtRestProvider)
  const isAddressAwaited = useAtomValue(isAddressAwaitedProvider)
  // The place for a new window lies behind the private one, and makes an ordinary one.
  const isNewWindow = isMakingWindow(useAtomValue(windowPager.stateProvider)) && isOverview
  const isPrivate = window?.settings.incognito && !isNewWindow
  const isImmersive = useAtomValue(immersiveModeProvider)
  const policy = useAtomValue(tabGesturePolicyProvider)
  const hasBars = policy.hasBars && !isImmersive
  const scene = useRef<HTMLDivElement>(null)
  useRecolouring(scene, isPrivate ?? false)
  useLayoutEffect(() => store.set(hasPrivateLookProvider, isPrivate ?? false), [isPrivate])
  useEffect(followSystemBack, [])
  useEffect(replacePagesOnCards, [])
  useEffect(showUnseenPages, [])
  useEffect(() => followSceneGestures(scene.current as HTMLElement), [])
  useEffect(() => returnKeyboardFromBars(scene.current as HTMLElement), [])
  return (
    <div
      ref={scene}
      className={styles.scene}
      aria-busy={isMoving || isAddressAwaited}
      data-private={isPrivate}
      data-scheme={isPrivate ? 'dark' : undefined}
      data-testid={`workspace-scene-${destination}`}
    >
      {(isOverview || isMoving) && <WorkspaceGlowBackdrop />}
      <GuardedParts>
        {tabIds.map((id) => (
          <TabSurface key={id} tabId={id} />
        ))}
      </GuardedParts>
      <OverviewLayer isShown={isOverview} />
      <GuardedParts>
        {policy.hasBars && <TitleBar key="title" />}
        <ImmersiveOverlay key="immersive" />
        {window && tabId !== undefined && hasBars && (
          <SceneBars key="bars" isInert={isOverview}>
            {isDesktop ? <DesktopToolbar window={window} tabId={tabId} /> : <BottomBar tabId={tabId} />}
          </SceneBars>
        )}
      </GuardedParts>
      <GuardedParts isSilent>
        {hasBars &&
          policy.hasNeighbours &&
          sceneOverlays.entries().map(([id, Floating]) => <Floating key={id} />)}
      </GuardedParts>
    </div>
  )
}

const recolouringMs = 400

/** Only then: with a change of the theme the whole window fades by itself. */
function useRecolouring(scene: RefObject<HTMLElement | null>, isPrivate: boolean): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another kind of window has other colours
  useLayoutEffect(() => {
    scene.current?.setAttribute('data-recolours', '')
    const end = setTimeout(() => scene.current?.removeAttribute('data-recolours'), recolouringMs)
    return () => clearTimeout(end)
  }, [scene, isPrivate])
}

/** It is there before anybody looks, so that a page can fly into it at once. */
const OverviewLayer = memo(function OverviewLayer({ isShown }: { readonly isShown: boolean }) {
  const isSeen = useAtomValue(isOverviewSeenProvider)
  const [isReady, setReady] = useState(false)
  useEffect(() => {
    return whenIdleAfterFirstPage(() => setReady(true), { timeout: 3000 })
  }, [])
  const style = useMotionStyle([stage.reveal], (reveal) => ({ opacity: reveal }))
  return (
    <div ref={style} className={styles.overview} data-seen={isSeen || isShown} inert={!isShown}>
      <ErrorGuard subject={isShown ? 'shown' : 'hidden'} isSilent={!isShown}>
        {(isReady || isSeen || isShown) && <Overview />}
      </ErrorGuard>
    </div>
  )
})
