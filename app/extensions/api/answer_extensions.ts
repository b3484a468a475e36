import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import { serveHost, tellHost } from '../../platform/host_channels.ts'
import { windowFamilies } from './families.ts'

serveHost(extensionRuntime.onAsked, async ({ question, operation, values, caller }) => {
  try {
    const [namespace = '', name = ''] = operation.split('.')
    const answer = windowFamilies[namespace]?.[name]
    if (!answer) throw new Error(`chrome.${operation} is not available in this browser`)
    const value = (await answer(caller, ...values)) ?? null
    tellHost(extensionRuntime.answer, { question, value, error: undefined })
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error)
    tellHost(extensionRuntime.answer, { question, value: null, error: text })
  }
})

tellHost(extensionRuntime.answersNow, undefined)
