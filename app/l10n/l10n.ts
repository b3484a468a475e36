import { atom, useAtomValue } from 'jotai'
import { store } from '../platform/store.ts'
import { type AppLocale, findDeviceLocale } from './locale.ts'
import { type Texts, zh } from './zh.ts'

export type { AppLocale, Texts }

interface TextSet {
  readonly locale: AppLocale
  readonly texts: Texts
}

const textSetProvider = atom<TextSet>({ locale: 'zh', texts: zh })

/** The language in use. The root of the window renders anew when it changes, and with it everything below. */
export const appLocaleProvider = atom((get) => get(textSetProvider).locale)

/** The texts for a component. */
export function useTexts(): Texts {
  return useAtomValue(textSetProvider).texts
}

/** The texts where there is no component: services, error messages. */
export function currentTranslations(): Texts {
  return store.get(textSetProvider).texts
}

/**
 * A text that stands beside the code that shows it, for the one place that has it. What the tables say already, or what
 * several places show, comes from them.
 */
export function pair(chinese: string, english: string): string {
  return store.get(textSetProvider).locale === 'zh' ? chinese : english
}

let latestChoice = 0
let followsDevice = false

/** `import()` keeps what has loaded, and loads again after a failure. */
export const englishTexts = {
  load: async (): Promise<Texts> => (await import('./en.ts')).en,
}

/** Resolves when the language is in use, or when a later choice has taken its place. */
export async function setAppLocale(locale: AppLocale): Promise<void> {
  followsDevice = false
  await applyLocale(locale)
}

export async function useDeviceLocale(): Promise<void> {
  followsDevice = true
  await applyLocale(findDeviceLocale(navigator.languages))
}

globalThis.addEventListener?.('languagechange', () => {
  // biome-ignore lint/correctness/useHookAtTopLevel: no hook, it makes the texts follow the device
  if (followsDevice) void useDeviceLocale()
})

/** In which somebody reads best: the interface may only speak another one because it has no texts in theirs. */
export function languageOfReader(): string {
  return followsDevice ? new Intl.Locale(navigator.language).language : store.get(appLocaleProvider)
}

async function applyLocale(locale: AppLocale): Promise<void> {
  const choice = ++latestChoice
  const texts = locale === 'zh' ? zh : await englishTexts.load()
  if (choice !== latestChoice) return
  if (globalThis.document) {
    document.documentElement.lang = locale === 'zh' ? 'zh-CN' : 'en'
    document.title = texts.app.browserName
  }
  if (store.get(textSetProvider).locale !== locale) store.set(textSetProvider, { locale, texts })
}

/** The text, routine or list entry under a dotted key; none for a group or an unknown key. */
export function lookupTranslation(texts: Texts, key: string): unknown {
  let found: unknown = texts
  for (const segment of key.split('.')) {
    if (typeof found !== 'object' || found === null || !Object.hasOwn(found, segment)) return undefined
    found = (found as Record<string, unknown>)[segment]
  }
  return typeof found === 'string' || typeof found === 'function' ? found : undefined
}
