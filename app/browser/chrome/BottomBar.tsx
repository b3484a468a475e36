import { useAtomValue } from 'jotai'
import { X } from 'lucide-react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { schemeOf } from '../../design/luminance.ts'
import { GlassContextMenuTrigger } from '../../design/menus/GlassContextMenuTrigger.tsx'
import { useMotionStyle } from '../../design/motion/motion.ts'
import { softKeyboardHeightProvider } from '../../design/overlays/soft_keyboard.ts'
import { FeatureGuideTarget } from '../../feature_guides/FeatureGuideTarget.tsx'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { addressBarDisplayText, addressEditor, BottomAddressBar, OmniboxSheet } from '../omnibox/omnibox.ts'
import { stage } from '../scene/stage.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { addressText, displayText, isHomeContent, pageOf } from '../tabs/tab_state.ts'
import { AddressCapsule } from './AddressCapsule.tsx'
import styles from './BottomBar.module.css'
import { browserGesturesGuide, browserMenuGuide } from './bar_guides.ts'
import { bottomBar } from './bottom_bar_controller.ts'
import { cssColour, edgeColoursProvider } from './edge_colours.ts'
import { addressMenuEntries } from './menus/address_menu.ts'
import { MainMenuButton } from './menus/MainMenuButton.tsx'
import { PageMenuButton } from './menus/PageMenuButton.tsx'
import { NavigationButtons } from './navigation/NavigationButtons.tsx'
import { bottomBarHeights } from './page_area.ts'

const giveWay = bottomBarHeights.expanded - bottomBarHeights.minimized

/** The phone's bar. The page ends where it rests, so its ground goes on in the colour of the page's last line. */
export function BottomBar({ tabId }: { readonly tabId: string }) {
  const state = useAtomValue(browserTabProvider(tabId))
  const { phase, suppressions } = useAtomValue(bottomBar.stateProvider)
  const [, bottom] = useAtomValue(edgeColoursProvider)
  // Suggestions cover the page, and the bar belongs to them. A private window keeps its own colour.
  const isEditing = useAtomValue(addressEditor.isEditingProvider)
  const isCovered = isEditing || (findTab(tabId)?.isPrivate ?? false)
  const hasPage = pageOf(state) !== 'webView' || state.error === undefined
  const hasColour = hasPage && !isCovered && bottom !== null
  const bar = useMotionStyle([stage.progress, bottomBar.progress], (lifted, collapse) => {
    const opacity = Math.max(1 - lifted * 3, 0)
    return {
      opacity,
      // The engine leaves out what lies below its opaque ground, even where that can't be seen.
      visibility: opacity === 0 ? 'hidden' : '',
      translate: `0 ${Math.min(lifted, 1) * 24 + eased(collapse) * giveWay}px`,
    }
  })
  const controls = useMotionStyle([bottomBar.progress], (collapse) => ({
    opacity: Math.max(1 - eased(collapse) * 1.6, 0),
    scale: 1 - 0.4 * eased(collapse),
  }))
  const strip = useMotionStyle([bottomBar.progress], (collapse) => ({
    opacity: Math.max(eased(collapse) * 2 - 1, 0),
  }))
  if (suppressions.has('bar')) return undefined
  const isSmall = phase === 'minimized'
  const address = addressText(state)
  return (
    <>
      <div className={styles.pagePlace}>
        <OmniboxSheet />
      </div>
      <div
        ref={bar}
        className={styles.bar}
        {...(hasColour && {
          style: { background: cssColour(bottom) },
          'data-scheme': schemeOf(bottom),
        })}
        data-testid="browser-bottom-bar"
      >
        <div
          ref={controls}
          role="toolbar"
          className={styles.controls}
          data-small={isSmall}
          data-editing={isEditing}
          data-suppressed={suppressions.has('controls')}
          // Whoever gets here by a key wants to see where.
          onFocus={() => phase !== 'expanded' && bottomBar.settle('expanded')}
        >
          <Controls tabId={tabId} isEditing={isEditing} />
        </div>
        <button
          ref={strip}
          type="button"
          className={styles.strip}
          inert={!isSmall}
          data-moves-tabs
          aria-label={pair('显示工具栏', 'Show Toolbar')}
          data-testid="browser-collapsed-address-bar"
          onClick={() => bottomBar.settle('expanded')}
        >
          {address === '' ? displayText(state) : addressBarDisplayText(address)}
        </button>
      </div>
    </>
  )
}

/** While somebody edits, the address needs the place of the buttons. */
function Controls({ tabId, isEditing }: { readonly tabId: string; readonly isEditing: boolean }) {
  const isHome = isHomeContent(useAtomValue(browserTabProvider(tabId)))
  const texts = useTexts().browser.navigationControls
  const hasSoftKeyboard = useAtomValue(softKeyboardHeightProvider) > 0
  return (
    <>
      <div className={styles.side} data-side="start" inert={isEditing}>
        <NavigationButtons tabId={tabId} />
      </div>
      <FeatureGuideTarget guide={browserGesturesGuide} isEnabled={isHome && !isEditing}>
        <AddressCapsule tabId={tabId}>
          <GlassContextMenuTrigger entries={addressMenuEntries} menuWidth={220}>
            <BottomAddressBar leading={<PageMenuButton />} />
          </GlassContextMenuTrigger>
        </AddressCapsule>
      </FeatureGuideTarget>
      <div className={styles.side} data-side="end">
        {isEditing && hasSoftKeyboard ? (
          <CircleIconButton
            icon={X}
            tooltip={texts.dismissKeyboard}
            preventFocusOnPress
            data-testid="browser-hide-keyboard"
            onPressed={() => addressEditor.endEditing()}
          />
        ) : (
          <FeatureGuideTarget guide={browserMenuGuide} isEnabled={!isEditing}>
            <MainMenuButton leavesKeyboard={isEditing} />
          </FeatureGuideTarget>
        )}
      </div>
    </>
  )
}

/** The first movement of a finger changes hardly anything yet. */
function eased(progress: number): number {
  return progress < 0.5 ? 4 * progress ** 3 : 1 - (2 - 2 * progress) ** 3 / 2
}
