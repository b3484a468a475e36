/** The system colours its bar over the window like this: as the background of each theme. */
export const titleBarColours = { light: '#f0f0f6', dark: '#1a1a1c' } as const

/** When the colour of `theme` holds, as a media query; `mode` is what the person chose. */
export function titleBarMedia(theme: keyof typeof titleBarColours, mode: string): string {
  if (mode === 'system') return `(prefers-color-scheme: ${theme})`
  return mode === theme ? 'all' : 'not all'
}
