import { OmniboxError } from '../../protocol/errors.ts'
import * as calls from '../../protocol/omnibox.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { fail } from '../runtime/answers.ts'
import type { Core } from '../runtime/core.ts'
import { defaultSearchEngine, setDefaultSearchEngine } from './search_engines.ts'
import { suggest } from './suggestions.ts'

/** What the address field suggests, and the search engine behind it. */
export function answerOmnibox(core: Core): void {
  core.answer(calls.createBrowserOmnibox, () => Handle.standing('BrowserOmnibox'))
  core.answer(calls.getDefaultSearchEngine, () => defaultSearchEngine(core))
  core.answer(calls.setDefaultSearchEngine, ({ engineId }) => setDefaultSearchEngine(core, engineId))
  core.answer(calls.getOmniboxSuggestions, ({ query, limit, sources }) => {
    const text = query.trim()
    if (text === '') fail(OmniboxError, OmniboxError.of.invalidInput({ field0: 'an empty query' }))
    return suggest(core, text, limit, sources)
  })
}
