/** One page for another program, as that program describes it. */
export interface InAppViewRequest {
  readonly url: string
  readonly showTitle: boolean
  /** 1 is light, 2 is dark, everything else goes by the system. */
  readonly colorScheme?: number | undefined
  /** With alpha in the highest byte, then red, green and blue. */
  readonly lightToolbarColor?: number | undefined
  readonly darkToolbarColor?: number | undefined
  /** A picture in base64. */
  readonly closeIcon?: string | undefined
  readonly menuItems: readonly { readonly id: number; readonly label: string }[]
}

/** What the view tells of itself. With `close` it is gone. */
export type InAppViewReport =
  | { readonly method: 'navigation'; readonly argument: 'started' | 'finished' | 'failed' }
  | { readonly method: 'menuAction'; readonly argument: { readonly id: number; readonly url: string } }
  | { readonly method: 'openBrowser' | 'openExternal'; readonly argument: string }
  | { readonly method: 'close' }

export interface AskedInAppView {
  readonly id: number
  readonly request: InAppViewRequest
}

export interface ReportOfInAppView {
  readonly id: number
  readonly report: InAppViewReport
}

/** Fails with the reason when something that a view needs is missing. */
export function parseInAppViewRequest(value: unknown): InAppViewRequest {
  const { url, showTitle, menuItems, ...look } = (value ?? {}) as Record<string, unknown>
  if (typeof url !== 'string' || !URL.canParse(url)) throw new Error('"url" is no address')
  if (!/^https?:/i.test(url)) throw new Error('"url" is no web page')
  if (typeof showTitle !== 'boolean') throw new Error('"showTitle" must be true or false')
  if (!Array.isArray(menuItems) || !menuItems.every(isMenuItem))
    throw new Error('"menuItems" must be a list of { "id": 1, "label": "…" }')
  const whole = (name: string) => (Number.isInteger(look[name]) ? (look[name] as number) : undefined)
  return {
    url,
    showTitle,
    menuItems: menuItems.map(({ id, label }) => ({ id, label })),
    colorScheme: whole('colorScheme'),
    lightToolbarColor: whole('lightToolbarColor'),
    darkToolbarColor: whole('darkToolbarColor'),
    closeIcon: typeof look.closeIcon === 'string' ? look.closeIcon : undefined,
  }
}

function isMenuItem(value: unknown): value is { id: number; label: string } {
  const { id, label } = (value ?? {}) as Record<string, unknown>
  return Number.isInteger(id) && typeof label === 'string'
}
