import type { Channels } from '../../host/channels.ts'
import { pageTranslationCommands, type TranslationStart } from '../../protocol/page_translation.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'

export function servePageTranslation(channels: Channels, viewOf: (viewId: number) => LiveView): void {
  channels.serve(pageTranslationCommands.begin, async ({ viewId, language }) => {
    const { worlds } = viewOf(viewId)
    await worlds.installOnce('translation', () => readPageScript('translation'))
    return (await worlds.ask('beginTranslation', language)) as TranslationStart
  })
}
