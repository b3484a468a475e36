import { getUserScriptExecutionBundle, openBrowserUserScripts } from '../../protocol/userscripts.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import type { Core } from '../runtime/core.ts'
import { readBuiltInPlugins, readHostScripts } from './built_in_plugins.ts'

export function answerUserscripts({ answer, options }: Core): void {
  answer(openBrowserUserScripts, () => Handle.standing('BrowserUserScripts'))
  answer(getUserScriptExecutionBundle, () =>
    JSON.stringify({ host: readHostScripts(), plugins: readBuiltInPlugins(options.appVersion) }),
  )
}
