import { isLocalUrl } from '../../../host/page_http.ts'
import { inTime } from '../../../host/time_limit.ts'
import { protectedPageKind } from '../../../protocol/protected_pages.ts'
import type { ViewFrames } from '../frames.ts'

const lookupLimitMs = 1000

/**
 * Frames in which no assistant looks or acts, whatever page they stand in: those for paying, signing in and the like,
 * and what lies on the person's machine or its network, unless the page around them lies there too.
 */
export class ClosedFrames {
  readonly #frames: ViewFrames
  readonly #localHosts = new Map<string, Promise<boolean>>()

  constructor(frames: ViewFrames) {
    this.#frames = frames
  }

  async has(frameId: string): Promise<boolean> {
    for (let frame = this.#frames.get(frameId); frame?.parentId; frame = this.#frames.get(frame.parentId)) {
      const { url } = frame.document
      if (!/^https?:/.test(url)) continue
      if (protectedPageKind(url) !== undefined) return true
      if ((await this.#isLocal(url)) && !(await this.#isLocal(this.#addressOfPage()))) return true
    }
    return false
  }

  #addressOfPage(): string {
    const [pageId = ''] = this.#frames.ids()
    return this.#frames.get(pageId)?.document.url ?? ''
  }

  #isLocal(url: string): Promise<boolean> {
    const { host, protocol } = new URL(url)
    if (!/^https?:/.test(protocol)) return Promise.resolve(false)
    // A name that takes so long to look up is known to a proxy, if to anybody.
    const find = async () => (await inTime(lookupLimitMs, isLocalUrl(url))) ?? false
    return this.#localHosts.getOrInsertComputed(host, find)
  }
}
