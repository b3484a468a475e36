import { useState } from 'react'
import { AnimatedValue } from '../motion/motion.ts'
import type { MenuAction, MenuEntry } from './menu_entry.ts'

interface OpenSubmenu {
  readonly entryId: string
  readonly shown: AnimatedValue
  readonly isClosing: boolean
}

interface ShownSubmenu extends OpenSubmenu {
  readonly entry: MenuAction
}

const openingMs = 220
const closingMs = 180

/** The submenus that are open, each an entry of the one before it. */
export function useSubmenus(rows: readonly MenuEntry[]) {
  const [open, setOpen] = useState<readonly OpenSubmenu[]>([])

  const openSubmenu = (entryId: string) => {
    const shown = new AnimatedValue(0)
    setOpen((all) => [...all.filter(({ isClosing }) => !isClosing), { entryId, shown, isClosing: false }])
    void shown.animateTo(1, { durationMs: openingMs })
  }

  /** False when there was none. */
  const stepBack = () => {
    const innermost = open.findLast(({ isClosing }) => !isClosing)
    if (!innermost) return false
    const closing = { ...innermost, isClosing: true }
    setOpen((all) => all.map((each) => (each === innermost ? closing : each)))
    const durationMs = closingMs * innermost.shown.value
    void innermost.shown.animateTo(0, { durationMs }).then(() => {
      setOpen((all) => all.filter((each) => each !== closing))
    })
    return true
  }

  return { submenus: stillThere(open, rows), openSubmenu, stepBack }
}

/** Entries may go while their submenu is open. */
function stillThere(open: readonly OpenSubmenu[], rows: readonly MenuEntry[]): readonly ShownSubmenu[] {
  const submenus: ShownSubmenu[] = []
  let entries = rows
  for (const submenu of open) {
    const entry = entries.find(({ id }) => id === submenu.entryId)
    if (!entry || entry.kind === 'divider' || !entry.children?.length) break
    submenus.push({ ...submenu, entry })
    entries = entry.children
  }
  return submenus
}
