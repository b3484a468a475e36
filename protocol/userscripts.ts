import { PluginError } from './errors.ts'
import { handle, newHandle, operation, text } from './wire/wire.ts'

const userScripts = handle('BrowserUserScripts')

export const openBrowserUserScripts = operation(262, 'openBrowserUserScripts', {
  gives: newHandle('BrowserUserScripts'),
})

/** What runs in pages, as JSON text: the host of the page plugins and every plugin with its scripts. */
export const getUserScriptExecutionBundle = operation(259, 'getUserScriptExecutionBundle', {
  takes: { userScripts },
  gives: text,
  fails: PluginError,
})
