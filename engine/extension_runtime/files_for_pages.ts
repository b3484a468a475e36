import { readFile } from 'node:fs/promises'
import { extname, posix } from 'node:path'
import type { CDPSession, Protocol } from 'puppeteer-core'
import type { RunningExtension } from '../../protocol/extension_runs.ts'
import { extensionFilesDomain } from '../../protocol/filter_rules.ts'
import { meetsGlob, patternsIn } from './content_scripts.ts'
import { pathOfFile } from './extension_files.ts'

/** For the engine: these requests go nowhere but here. */
export const filesPattern = {
  urlPattern: `https://*.${extensionFilesDomain}/*`,
  requestStage: 'Request',
} as const

const types: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.htm': 'text/html',
  '.html': 'text/html',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mjs': 'text/javascript',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

interface OpenedFiles {
  readonly resources?: readonly string[]
  readonly matches?: readonly string[]
}

/**
 * The files that extensions open to web pages. Their hosts are new at each start, so that no page can try out which
 * extensions are there.
 */
export class FilesForPages {
  readonly #running: () => Promise<ReadonlyMap<string, RunningExtension>>
  readonly #hosts = new Map<string, string>()

  constructor(running: () => Promise<ReadonlyMap<string, RunningExtension>>) {
    this.#running = running
  }

  addressOf({ id }: Pick<RunningExtension, 'id'>): string {
    const host = this.#hosts.get(id) ?? `${crypto.randomUUID()}.${extensionFilesDomain}`
    this.#hosts.set(id, host)
    return `https://${host}/`
  }

  /** False for a request that leads elsewhere. `pageUrl` is the page that asks. */
  async answer(
    engine: CDPSession,
    { requestId, request }: Protocol.Fetch.RequestPausedEvent,
    pageUrl: string,
  ): Promise<boolean> {
    const url = URL.parse(request.url)
    if (!url?.hostname.endsWith(`.${extensionFilesDomain}`)) return false
    const content = await this.#read(url, URL.parse(pageUrl)).catch(() => undefined)
    if (!content) {
      await engine.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
      return true
    }
    const type = types[extname(url.pathname).toLowerCase()] ?? 'application/octet-stream'
    await engine.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [
        { name: 'Content-Type', value: type },
        { name: 'Access-Control-Allow-Origin', value: '*' },
        { name: 'Cross-Origin-Resource-Policy', value: 'cross-origin' },
        { name: 'Cache-Control', value: 'no-store' },
      ],
      body: content.toString('base64'),
    })
    return true
  }

  async #read(url: URL, page: URL | null): Promise<Buffer | undefined> {
    const [id] = [...this.#hosts].find(([, host]) => host === url.hostname) ?? []
    const extension = (await this.#running()).get(id ?? '')
    if (!extension) return undefined
    const name = posix.join('/', decodeURIComponent(url.pathname))
    // What is shown from there may load the rest of itself.
    if (page?.hostname !== url.hostname && !isOpened(extension, name, page)) return undefined
    return readFile(pathOfFile(extension, name))
  }
}

/** The pages to which the extension opens files. */
export function pagesWithFilesOf({ manifest }: RunningExtension): readonly string[] {
  const opened = manifest.web_accessible_resources
  if (!Array.isArray(opened)) return []
  return (opened as OpenedFiles[])
    .flatMap(({ matches = [] }) => matches)
    .filter((pattern) => patternsIn([pattern]).length > 0)
}

function isOpened({ manifest }: RunningExtension, name: string, page: URL | null): boolean {
  const opened = manifest.web_accessible_resources
  if (!Array.isArray(opened) || !page) return false
  return (opened as OpenedFiles[]).some(
    ({ resources = [], matches }) =>
      resources.some((glob) => meetsGlob(name, posix.join('/', glob))) &&
      patternsIn(matches).some((test) => test(page)),
  )
}
