import { playSelectionHaptic } from '../haptics.ts'

/** A pointer that went down elsewhere and now moves over the rows of an open menu, to lift on one of them. */
export class MenuPointer {
  #row: HTMLElement | undefined
  #coveredPanel: HTMLElement | undefined

  /** Whether the menu is under it. */
  movePointer(x: number, y: number): boolean {
    const target = document.elementFromPoint(x, y)
    const panel = target?.closest<HTMLElement>('[data-menu-panel]') ?? undefined
    const isCovered = panel?.dataset.menuPanel === 'covered'
    this.#coveredPanel = isCovered ? panel : undefined
    this.#highlight((panel && target?.closest<HTMLElement>('[role^="menuitem"]')) ?? undefined)
    return panel !== undefined
  }

  /** Chooses the row under it, or goes back to the menu that a submenu covers. */
  releasePointer(x: number, y: number): boolean {
    this.movePointer(x, y)
    const row = this.#row
    this.clearHighlight()
    const isChosen = row && row.ariaDisabled !== 'true' && !row.hasAttribute('data-tap-only')
    const chosen = isChosen ? row : this.#coveredPanel
    chosen?.click()
    return chosen !== undefined
  }

  clearHighlight(): void {
    this.#highlight(undefined)
  }

  #highlight(row: HTMLElement | undefined): void {
    if (row === this.#row) return
    this.#row?.removeAttribute('data-under-pointer')
    row?.setAttribute('data-under-pointer', '')
    this.#row = row
    if (row) playSelectionHaptic()
  }
}
