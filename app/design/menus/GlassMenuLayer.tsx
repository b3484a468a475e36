import { useAtomValue } from 'jotai'
import { type KeyboardEvent, type MouseEvent, useEffect } from 'react'
import { setInteractionModality } from 'react-aria/useFocusVisible'
import { pair } from '../../l10n/l10n.ts'
import { useMotionStyle } from '../motion/motion.ts'
import { useBackHandler } from '../overlays/glass_modal_scope.ts'
import { glassModalStackProvider, isPage } from '../overlays/overlay_stack.ts'
import styles from './GlassMenuLayer.module.css'
import { GlassMenuPanel } from './GlassMenuPanel.tsx'
import type { GlassMenuFooterAction, MenuAction } from './menu_entry.ts'
import { type Box, placeContextMenu } from './menu_placement.ts'
import { buildGlassMenuRows } from './menu_rows.ts'
import type { OpenGlassMenu } from './open_glass_menu.tsx'
import { PlacedPanel } from './PlacedPanel.tsx'
import { runMenuAction } from './run_menu_action.ts'
import { useSubmenus } from './use_submenus.ts'

/** The whole window while a menu is open: what dims the rest, and the panels. */
export function GlassMenuLayer({ menu }: { readonly menu: OpenGlassMenu }) {
  const { name, contentProvider, anchor, place } = menu.request
  const { footerActions, menuWidth, ...content } = useAtomValue(contentProvider)
  const { rows, footerEntry } = buildGlassMenuRows(content)
  const { submenus, openSubmenu, stepBack } = useSubmenus(rows)
  const isContextMenu = name === 'VexlanGlassContextMenu'
  const barrier = useMotionStyle([menu.progress], (opacity) => ({ opacity }))

  useEffect(() => menu.appear(), [menu])
  useCloseUnderPages(menu)
  useBackHandler(() => {
    if (!stepBack()) void menu.dismiss()
  })

  const choose = (entry: MenuAction) => {
    if (entry.children?.length) {
      openSubmenu(entry.id)
      return
    }
    if (entry.closesMenu !== false) void menu.dismiss()
    if (entry.onSelected) void runMenuAction(entry.onSelected, `${name} item "${entry.id}"`)
  }
  const chooseSecondary = (entry: MenuAction) => {
    if (!entry.onSecondarySelected) return
    void runMenuAction(entry.onSecondarySelected, `${name} item "${entry.id}"`)
    if (entry.closesMenu !== false) void menu.dismiss()
  }
  const runFooterAction = ({ id, action }: GlassMenuFooterAction) => {
    void menu.dismiss()
    void runMenuAction(action, `${name} footer action "${id}"`)
  }

  const pressKey = (event: KeyboardEvent) => {
    const focused = event.target as HTMLElement
    if (event.key === 'Escape') void menu.dismiss()
    else if (event.key === 'ArrowLeft') {
      if (!stepBack()) focusBeside(focused, focused.previousElementSibling)
    } else if (event.key === 'ArrowRight' && focused.ariaHasPopup) {
      focused.click()
      // A click from code counts as a screen reader's, which would leave the focus on the submenu's frame.
      setInteractionModality('keyboard')
    } else if (event.key === 'ArrowRight') focusBeside(focused, focused.nextElementSibling)
    else if (event.key !== 'Tab') return
    // Nothing else here takes the focus, so Tab stays where it is.
    event.preventDefault()
  }
  const dismissByPointer = (event: MouseEvent) => {
    event.preventDefault()
    void menu.dismiss()
  }

  const panels = [
    {
      id: 'menu',
      label: pair('菜单', 'Menu'),
      rows,
      footerEntry,
      footerActions,
      shown: [menu.progress],
      anchor,
      place,
      inert: false,
    },
    ...submenus.map(({ entry, shown, isClosing }) => ({
      id: entry.id,
      label: entry.title,
      rows: entry.children ?? [],
      shown: [menu.progress, shown],
      anchor: expandedRowBelow,
      place: placeContextMenu,
      inert: isClosing,
    })),
  ]
  return (
    <div className={styles.layer} onKeyDownCapture={pressKey}>
      <div
        ref={barrier}
        aria-hidden
        className={styles.barrier}
        data-dims={isContextMenu || undefined}
        data-testid={isContextMenu ? 'vexlan-glass-context-menu-barrier' : undefined}
        onClick={dismissByPointer}
        onContextMenu={dismissByPointer}
      />
      <div className={styles.bounds} data-kind={isContextMenu ? 'context' : 'button'}>
        {panels.map(({ id, anchor, place, shown, inert, ...panel }, level) => (
          <PlacedPanel key={id} {...{ anchor, place, shown, inert }}>
            <GlassMenuPanel
              {...panel}
              width={menuWidth}
              expandedId={submenus[level]?.isClosing ? undefined : submenus[level]?.entryId}
              onCloseSubmenu={stepBack}
              onChoose={choose}
              onChooseSecondary={chooseSecondary}
              onFooterAction={runFooterAction}
            />
          </PlacedPanel>
        ))}
      </div>
    </div>
  )
}

/** The buttons at the end of a menu stand side by side. */
function focusBeside(entry: HTMLElement, next: Element | null): void {
  if (next instanceof HTMLElement && next.offsetTop === entry.offsetTop) next.focus()
}

/** A submenu belongs to the row that opened it, in the panel below. */
function expandedRowBelow(panel: HTMLElement): Box | undefined {
  return panel.previousElementSibling?.querySelector('[aria-expanded="true"]')?.getBoundingClientRect()
}

/** Whoever comes back from a page does not expect the menu there any more. */
function useCloseUnderPages(menu: OpenGlassMenu): void {
  const entries = useAtomValue(glassModalStackProvider)
  const above = entries.slice(entries.findIndex(({ id }) => id === menu) + 1)
  const isCovered = above.some(({ presentation }) => isPage(presentation))
  useEffect(() => {
    if (isCovered) menu.close()
  }, [menu, isCovered])
}
