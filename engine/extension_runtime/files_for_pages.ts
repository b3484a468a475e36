import { readFile } from 'node:fs/promises'
import { extname, posix } from 'node:path'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { panelPath } from '../../protocol/extension_link.ts'
import type { RunningExtension } from '../../protocol/extension_runs.ts'
import { extensionFilesDomain } from '../../protocol/filter_rules.ts'
import { meetsGlob, patternsIn } from './content_scripts.ts'
import { pathOfFile, readExtensionFile } from './extension_files.ts'
import { firstScript } from './our_copy.ts'
import { panelText } from './page_script_text.ts'
import type { ViewContentScripts } from './view_content_scripts.ts'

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

  /** The extension's own pages name its files by an address that no web page can load. */
  forPage(extension: Pick<RunningExtension, 'id'>, text: string): string {
    const address = `chrome-extension://${extension.id}/`
    return text.includes(address) ? text.replaceAll(address, this.addressOf(extension)) : text
  }

  /** Styles name the extension's pictures by a word for its id. */
  async readStyle(extension: RunningExtension, name: string): Promise<string> {
    const text = await readExtensionFile(extension, name)
    return text.replaceAll('chrome-extension://__MSG_@@extension_id__/', this.addressOf(extension))
  }

  /** False for a request that leads elsewhere. `pageUrl` is the page that asks, in `view`. */
  async answer(
    engine: CDPSession,
    { requestId, request, frameId }: Protocol.Fetch.RequestPausedEvent,
    pageUrl: string,
    view: ViewContentScripts | undefined,
  ): Promise<boolean> {
    const url = URL.parse(request.url)
    if (!url?.hostname.endsWith(`.${extensionFilesDomain}`)) return false
    const page = URL.parse(pageUrl)
    const isOwn = page?.hostname === url.hostname
    const content =
      isOwn && view && url.pathname === panelPath
        ? await this.#answerPanel(url, request, view, frameId)
        : isOwn && view && url.pathname === `/${firstScript}`
          ? await this.#panelScript(url, view)
          : await this.#read(url, page).catch(() => undefined)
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

  async extensionAt({ hostname }: URL): Promise<RunningExtension | undefined> {
    if (!hostname.endsWith(`.${extensionFilesDomain}`)) return undefined
    const [id] = [...this.#hosts].find(([, host]) => host === hostname) ?? []
    return (await this.#running()).get(id ?? '')
  }

  /** Instead of the script that begins the extension's pages in our own window. */
  async #panelScript(url: URL, { isPrivate }: ViewContentScripts): Promise<Buffer | undefined> {
    const extension = await this.extensionAt(url)
    return extension && Buffer.from(await panelText(extension, { isPrivate, filesAt: `${url.origin}/` }))
  }

  /** What the extension's page says. The engine names the frame, and no other page gets here. */
  async #answerPanel(
    url: URL,
    { postData = '{}' }: Protocol.Network.Request,
    view: ViewContentScripts,
    frameId: string,
  ): Promise<Buffer | undefined> {
    const extension = await this.extensionAt(url)
    if (!extension) return undefined
    const { name, value } = JSON.parse(postData) as { name: string; value: unknown }
    const answer = await view
      .panelIn(frameId, extension)
      .receive(name, value)
      .then(
        (given) => ({ value: given ?? null }),
        (error: Error) => ({ error: error.message }),
      )
    return Buffer.from(JSON.stringify(answer))
  }

  async #read(url: URL, page: URL | null): Promise<Buffer | undefined> {
    const extension = await this.extensionAt(url)
    if (!extension) return undefined
    // What is shown from there may load the rest of itself.
    if (page?.hostname !== url.hostname && !isOpened(extension, url, page)) return undefined
    return readFile(pathOfFile(extension, nameOf(url)))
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

function nameOf({ pathname }: URL): string {
  return posix.join('/', decodeURIComponent(pathname))
}

/** Whether the extension opens the file at that address to the page. */
export function isOpened({ manifest }: RunningExtension, url: URL, page: URL | null): boolean {
  const name = nameOf(url)
  const opened = manifest.web_accessible_resources
  if (!Array.isArray(opened) || !page) return false
  return (opened as OpenedFiles[]).some(
    ({ resources = [], matches }) =>
      resources.some((glob) => meetsGlob(name, posix.join('/', glob))) &&
      patternsIn(matches).some((test) => test(page)),
  )
}
