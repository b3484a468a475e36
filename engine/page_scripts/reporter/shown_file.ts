import { world } from '../world.ts'
import { isShownAsText } from './plain_text.ts'

const isSeenOrHeard = /^(image|audio|video)\/|^application\/ogg$/

/** Nothing for a page. A sandboxed document can't have itself saved. */
world.answer('shownFile', () =>
  isSeenOrHeard.test(document.contentType) || isShownAsText() ? { isSandboxed: origin === 'null' } : null,
)
