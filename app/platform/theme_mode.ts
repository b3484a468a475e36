import { atom } from 'jotai'
import { titleBarColours, titleBarMedia } from '../../protocol/title_bar.ts'
import { recolour, recolourAtOnce } from './recolouring.ts'
import { store } from './store.ts'

export const themeModes = ['system', 'light', 'dark'] as const
export type ThemeMode = (typeof themeModes)[number]

export function parseThemeMode(text: string | undefined): ThemeMode {
  return themeModes.find((mode) => mode === text) ?? 'system'
}

/** The first document has its colours already. */
const firstThemeMode = parseThemeMode(globalThis.document?.documentElement.dataset.theme)
const chosenThemeMode = atom(firstThemeMode)
/** The one that the window has the colours of: a moment later than it is chosen. */
const shownThemeMode = atom(firstThemeMode)

/** The theme in use; the colours follow the attribute on the document. */
export const themeModeProvider = atom(
  (get) => get(chosenThemeMode),
  (get, set, mode: ThemeMode) => {
    const isFirst = !document.documentElement.dataset.theme
    // A fade from the same colours would show everything that changes meanwhile twice.
    if (mode === get(chosenThemeMode) && !isFirst) return
    set(chosenThemeMode, mode)
    const show = () => {
      set(shownThemeMode, mode)
      document.documentElement.dataset.theme = mode
      for (const theme of ['light', 'dark'] as const) {
        const colour = `meta[name="theme-color"][content="${titleBarColours[theme]}"]`
        document.querySelector(colour)?.setAttribute('media', titleBarMedia(theme, mode))
      }
    }
    if (isFirst) show()
    else recolour(show)
  },
)

export function showThemeMode(mode: ThemeMode): void {
  store.set(themeModeProvider, mode)
}

const darkSystem = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
const isSystemDark = atom(darkSystem?.matches ?? false)
darkSystem?.addEventListener('change', ({ matches }) =>
  recolourAtOnce(() => store.set(isSystemDark, matches)),
)

/** What the theme in use comes to. */
export const brightnessProvider = atom((get) => {
  const mode = get(shownThemeMode)
  return mode === 'system' ? (get(isSystemDark) ? 'dark' : 'light') : mode
})
