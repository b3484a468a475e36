import * as calls from '../../protocol/site_identity.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import type { StreamSink } from '../runtime/answers.ts'
import type { Core } from '../runtime/core.ts'
import { hasFreshCover, pageMetadata, pinCover, storeCover } from './covers.ts'
import { forgetSites } from './forget_sites.ts'
import { iconDisplay, planFetches, storeIcons } from './site_icons.ts'

/** Whoever closes a tab closes others too, and may take it back at once. */
const forgetDelayMs = 3000

/** How sites look: icons, covers and what pages say about themselves. Private tabs never tell of theirs. */
export class SiteIdentity {
  readonly #core: Core
  readonly #listeners = new Set<StreamSink<calls.SiteIdentityChange>>()
  #timer: NodeJS.Timeout | undefined

  constructor(core: Core) {
    this.#core = core
    const { answer, answerStream, db } = core
    answer(calls.createSiteIdentity, () => Handle.standing('BrowserSiteIdentity'))
    answer(calls.observeSite, ({ observation }) => {
      const isChanged = db().transaction(() => storeIcons(db(), observation))
      if (isChanged) this.#tell([observation.pageUrl, ...observation.aliasUrls])
    })
    answer(calls.planIconFetches, ({ declaredIcons, iconPixels, colorScheme }) =>
      planFetches(db(), declaredIcons, iconPixels, colorScheme),
    )
    answer(calls.getIconDisplay, ({ url, ...use }) => iconDisplay(db(), url, use))
    answer(calls.getPageMetadata, ({ pageUrl }) => pageMetadata(db(), pageUrl))
    answer(calls.hasFreshCover, ({ coverUrl }) => hasFreshCover(db(), coverUrl))
    answer(calls.setCoverPinned, ({ coverUrl, isPinned }) => pinCover(db(), coverUrl, isPinned))
    answer(calls.observeCover, (cover) => {
      storeCover(db(), cover)
      // Sending it back would only cost time: whoever hands a cover over has it.
      return undefined
    })
    answerStream(calls.watchSiteIdentityChanges, (_, sink) => {
      this.#listeners.add(sink)
      return () => this.#listeners.delete(sink)
    })
  }

  forgetUnneeded(): void {
    forgetSites(this.#core.db())
  }

  /** For whoever ends what may have been the last use of a page's icon. */
  forgetSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#forgetNow(), forgetDelayMs).unref()
  }

  #forgetNow(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    try {
      if (!this.#core.open) return
      forgetSites(this.#core.db())
      this.#core.db().emptyLog()
    } catch {
      // A full disk must not end the core. The next use that ends takes this one along.
    }
  }

  storedBytes(): { readonly iconBytes1: bigint; readonly iconBytes2: bigint } {
    const bytesOf = (table: string) => {
      const sql = `SELECT total(length(image)) AS bytes FROM ${table}`
      return BigInt(this.#core.db().get<{ bytes: number }>(sql)?.bytes ?? 0)
    }
    return { iconBytes1: bytesOf('site_icon_picture'), iconBytes2: bytesOf('site_cover') }
  }

  removeImages(): void {
    const db = this.#core.db()
    db.transaction(() => {
      for (const table of ['site_icon', 'site_cover']) db.run(`DELETE FROM ${table}`)
      // Pages without an icon of their own now include those that had one.
      db.run('UPDATE site_page SET seen_at_ms = 0')
    })
    this.#tell([])
  }

  close(): void {
    if (this.#timer) this.#forgetNow()
  }

  #tell(changedUrls: readonly string[]): void {
    for (const sink of this.#listeners) sink.item({ changedUrls, detail: undefined })
  }
}
