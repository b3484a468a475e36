import { atom } from 'jotai'
import { setAppLocale } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { applyGlassStyle, type GlassQuality, type GlassStyle } from '../surface/glass_style.ts'

/** The switches of the gallery with their choices, the first being the default; each is a query parameter too. */
export const lookSwitches = {
  theme: ['light', 'dark'],
  glass: ['classic', 'liquid'],
  quality: ['standard', 'premium', 'minimal'],
  lang: ['zh', 'en'],
  motion: ['full', 'reduced'],
} as const

export type LookSwitch = keyof typeof lookSwitches
type Look = { readonly [Name in LookSwitch]: string }

export const lookProvider = atom<Look>(readLook())

export async function changeLook(change: Partial<Look>): Promise<void> {
  const look = { ...store.get(lookProvider), ...change }
  const address = new URL(location.href)
  for (const [name, value] of Object.entries(change)) address.searchParams.set(name, value)
  history.replaceState(null, '', address)
  const root = document.documentElement
  root.dataset.theme = look.theme
  root.toggleAttribute('data-reduce-motion', look.motion === 'reduced')
  applyGlassStyle({ style: look.glass as GlassStyle, quality: look.quality as GlassQuality })
  await setAppLocale(look.lang === 'en' ? 'en' : 'zh')
  store.set(lookProvider, look)
}

function readLook(): Look {
  const asked = new URLSearchParams(globalThis.location?.search)
  const entries = Object.entries(lookSwitches).map(([name, choices]) => {
    const value = asked.get(name)
    return [name, choices.find((choice) => choice === value) ?? choices[0]]
  })
  return Object.fromEntries(entries) as Look
}
