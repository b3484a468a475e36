export type GlassStyle = 'liquid' | 'classic'
export type GlassQuality = 'standard' | 'premium' | 'minimal'

interface GlassChoice {
  readonly style: GlassStyle
  readonly quality?: GlassQuality
  /** 0 is the most tinted glass, 1 the clearest. */
  readonly transparency?: number
}

/** How one theme's glass looks. Blur widths are in pixels, the rest are parts of 1. */
interface GlassLook {
  readonly nearBlur: number
  readonly farBlur: number
  readonly body: number
  /** Laid over the body when the glass is more tinted than usual. */
  readonly veil: number
}

const lightPreset: GlassLook = { nearBlur: 0.6, farBlur: 14, body: 0.73, veil: 0 }
const darkPreset: GlassLook = { ...lightPreset, body: 0.85 }

/** Shows every glass surface of the window in this style, at once. */
export function applyGlassStyle({ style, quality = 'standard', transparency = 0.5 }: GlassChoice): void {
  const root = document.documentElement
  root.dataset.glass = style
  root.dataset.glassQuality = quality
  for (const [name, value] of Object.entries(glassProperties(transparency))) {
    root.style.setProperty(name, value)
  }
}

/** The glass of a transparency as custom properties, for the root or for one part of the window. */
export function glassProperties(transparency: number): Record<`--${string}`, string> {
  const light = glassLookFor(lightPreset, transparency, 0.72)
  const dark = glassLookFor(darkPreset, transparency, 0.6)
  return {
    '--glass-blur': `${round(2 + light.nearBlur + light.farBlur)}px`,
    '--glass-body': `light-dark(rgb(255 255 255 / ${seen(light)}), rgb(62 64 76 / ${seen(dark)}))`,
    '--glass-veil': `light-dark(rgb(255 255 255 / ${round(light.veil)}), rgb(53 55 64 / ${round(dark.veil)}))`,
    '--glass-tint-strength': `${round(0.65 + light.body * 0.35)}`,
  }
}

export function glassLookFor(preset: GlassLook, transparency: number, fullVeil: number): GlassLook {
  const shift = Math.abs(transparency - 0.5) / 0.5
  const towards = (from: number, to: number) => round(from + (to - from) * shift)
  if (transparency >= 0.5) {
    return {
      ...preset,
      farBlur: towards(preset.farBlur, preset.nearBlur),
      body: towards(preset.body, preset.body / 4),
    }
  }
  return {
    ...preset,
    nearBlur: towards(preset.nearBlur, preset.farBlur / 2),
    body: towards(preset.body, 1),
    veil: round(fullVeil * shift),
  }
}

/** A body as dense as its number would hide what lies behind it. */
function seen(look: GlassLook): number {
  return round(look.body * 0.6)
}

function round(value: number): number {
  return Math.round(value * 1000) / 1000
}
