import type { IncomingHttpHeaders } from 'node:http'

/** What somebody asks a site for. */
export interface Visit {
  readonly method: string
  readonly path: string
  readonly query: URLSearchParams
  readonly headers: IncomingHttpHeaders
  readonly cookies: Readonly<Record<string, string>>
  /** As a form or a script has sent it. */
  readonly body: Readonly<Record<string, unknown>>
}

/** A page as text, a place to go on to, or data for the site's own script. */
export type Answer =
  | string
  | { readonly goTo: string; readonly cookie?: string }
  | { readonly data: unknown; readonly status?: number }

export interface Site {
  /** None for what isn't there. */
  answer(visit: Visit): Answer | undefined
}

interface PageParts {
  readonly title: string
  readonly body: string
  readonly head?: string
  /** Runs when the page is there. */
  readonly script?: string
  /** A program of this folder, which draws into `#app`. */
  readonly client?: string
}

const style = `
  body { margin: 0; font: 15px/1.5 system-ui, sans-serif; color: #222 }
  header { position: sticky; top: 0; z-index: 2; display: flex; gap: 16px; padding: 10px 24px; background: #234; color: white }
  header a { color: inherit }
  main { max-width: 860px; margin: 0 auto; padding: 16px 24px 80px }
  label { display: block; margin: 10px 0 }
  button { padding: 6px 14px }
  table { border-collapse: collapse } td, th { padding: 4px 10px; border-bottom: 1px solid #ddd; text-align: left }
  footer { padding: 24px; background: #eee; color: #555 }`

export function page({ title, body, head = '', script, client }: PageParts): string {
  const program = client ? `<script type="module" src="/client/${client}.js"></script>` : ''
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title>
<meta name="viewport" content="width=device-width, initial-scale=1"><style>${style}</style>${head}</head>
<body>${body}${client ? '<div id="app"></div>' : ''}${script ? `<script>${script}</script>` : ''}${program}</body></html>`
}

export function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;')
}
