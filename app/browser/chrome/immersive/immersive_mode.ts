import { atom } from 'jotai'
import type { KeyReport, PointerReport } from '../../../../protocol/page_reports.ts'
import { store } from '../../../platform/store.ts'
import { onSystemBack } from '../../pages/fullscreen/system_back.ts'
import { holdSystemFullscreen } from '../../pages/fullscreen/system_fullscreen.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { isHomeContent } from '../../tabs/tab_state.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'

const isImmersive = atom(false)
/** The page has the whole screen, without any bar of ours. */
export const immersiveModeProvider = atom((get) => get(isImmersive))

const holder = {}

/** Fails when the window can't have the whole screen, and leaves the bars where they were. */
export async function enterImmersiveMode(): Promise<void> {
  store.set(isImmersive, true)
  try {
    await holdSystemFullscreen(holder, true)
  } catch (error) {
    await exitImmersiveMode().catch(() => {})
    throw error
  }
}

export async function exitImmersiveMode(): Promise<void> {
  if (!store.get(isImmersive)) return
  store.set(isImmersive, false)
  await holdSystemFullscreen(holder, false)
}

// Without a tab in front there would be no way out, and a start page needs the address bar.
store.sub(activeTabIdProvider, () => {
  const tab = findTab(store.get(activeTabIdProvider) ?? '')
  if (!tab || isHomeContent(tab.state)) void exitImmersiveMode()
})

// The engine has its own ways out, such as a held Escape and F11. They bring back only the window.
globalThis.matchMedia?.('(display-mode: fullscreen)').addEventListener('change', ({ matches }) => {
  if (!matches) void exitImmersiveMode()
})

const stripHeight = 48
const holdMs = 500
const slop = 10

type Press = Pick<PointerReport, 'id' | 'x' | 'y'>

/** A press at the top of the screen that stays where it is. The page below has it too: nothing lies over its first lines. */
class TopHold {
  #press: Press | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  down(press: Press): void {
    this.end()
    if (!store.get(isImmersive) || press.y >= stripHeight) return
    this.#press = press
    this.#timer = setTimeout(() => void exitImmersiveMode(), holdMs)
  }

  move({ x, y }: Press): void {
    if (this.#press && Math.hypot(x - this.#press.x, y - this.#press.y) > slop) this.end()
  }

  end(): void {
    this.#press = undefined
    clearTimeout(this.#timer)
  }
}

const hold = new TopHold()

addTabPageService(() => ({
  onWebViewCreated(view) {
    view.onPageMessage('pointer', (report) => {
      const press = report as PointerReport
      if (press.phase === 'down') hold.down(press)
      else if (press.phase === 'move') hold.move(press)
      else hold.end()
    })
    view.onPageMessage('key', (report) => {
      const { key, handled } = report as KeyReport
      if (key === 'Escape' && !handled) void exitImmersiveMode()
    })
  },
}))

// Over pages of our own the window hears it by itself.
onSystemBack('immersiveMode', (cause) => {
  if (cause !== 'escape' || !store.get(isImmersive)) return false
  void exitImmersiveMode()
  return true
})
const pressOf = ({ pointerId, clientX, clientY }: PointerEvent) => ({ id: pointerId, x: clientX, y: clientY })
globalThis.addEventListener?.('pointerdown', (event) => hold.down(pressOf(event)), true)
globalThis.addEventListener?.('pointermove', (event) => hold.move(pressOf(event)), true)
globalThis.addEventListener?.('pointerup', () => hold.end(), true)
globalThis.addEventListener?.('pointercancel', () => hold.end(), true)
