import type { InAppViewRequest } from '../../../protocol/in_app_view.ts'

type Colours = Pick<InAppViewRequest, 'lightToolbarColor' | 'darkToolbarColor'>

/** The caller's colour for the theme in use, or ours where it has none. */
export function toolbarColour({ lightToolbarColor, darkToolbarColor }: Colours): string {
  return `light-dark(${cssColour(lightToolbarColor)}, ${cssColour(darkToolbarColor)})`
}

function cssColour(argb: number | undefined): string {
  if (argb === undefined) return 'var(--base-surface)'
  const [alpha = 0, red, green, blue] = [24, 16, 8, 0].map((bits) => (argb >>> bits) & 255)
  return `rgb(${red} ${green} ${blue} / ${alpha / 255})`
}
