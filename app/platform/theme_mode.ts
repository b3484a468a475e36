import { atom } from 'jotai'
import { titleBarColours, titleBarMedia } from '../../protocol/title_bar.ts'
import { store } from './store.ts'

export const themeModes = ['system', 'light', 'dark'] as const
export type ThemeMode = (typeof themeModes)[number]

export function parseThemeMode(text: string | undefined): ThemeMode {
  return themeModes.find((mode) => mode === text) ?? 'system'
}

const chosenThemeMode = atom<ThemeMode>('system')

/** The theme in use; the colours follow the attribute on the document. */
export const themeModeProvider = atom(
  (get) => get(chosenThemeMode),
  (_get, set, mode: ThemeMode) => {
    set(chosenThemeMode, mode)
    document.documentElement.dataset.theme = mode
    for (const theme of ['light', 'dark'] as const) {
      const colour = `meta[name="theme-color"][content="${titleBarColours[theme]}"]`
      document.querySelector(colour)?.setAttribute('media', titleBarMedia(theme, mode))
    }
  },
)

export function showThemeMode(mode: ThemeMode): void {
  store.set(themeModeProvider, mode)
}

const darkSystem = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
const isSystemDark = atom(darkSystem?.matches ?? false)
darkSystem?.addEventListener('change', ({ matches }) => store.set(isSystemDark, matches))

/** What the theme in use comes to. */
export const brightnessProvider = atom((get) => {
  const mode = get(themeModeProvider)
  return mode === 'system' ? (get(isSystemDark) ? 'dark' : 'light') : mode
})
