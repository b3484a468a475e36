import { type Atom, atom } from 'jotai'
import { preferenceProvider } from '../../../settings/preferences/preference_store.ts'

export const webSearchModes = ['hosted', 'browser', 'off'] as const
export type WebSearchMode = (typeof webSearchModes)[number]

const stored = preferenceProvider('conversation-web-search-mode')

/** None while it follows the model. */
export const webSearchModeProvider: Atom<WebSearchMode | undefined> = atom((get) =>
  webSearchModes.find((mode) => mode === get(stored)),
)
