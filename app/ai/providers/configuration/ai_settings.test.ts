import assert from 'node:assert/strict'
import { test } from 'node:test'
import { startAiServer, testKey } from '../../../../tests/ai_server.ts'
import '../../../../tests/test_window.ts'
import { describeErrorForUser } from '../../../l10n/error_messages.ts'
import { englishTexts, setAppLocale } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { setAiEnabled } from '../../switch/ai_switch.ts'
import { agentConfigRepository } from './agent_config_repository.ts'
import { agentSettingsProvider, aiSettings, loadAiSettings } from './ai_settings.ts'

await englishTexts.load()
await setAppLocale('en')

const messageOf = (result: { outcome: string; error?: unknown }) =>
  result.outcome === 'failure' ? describeErrorForUser(result.error) : result.outcome

test('one change at a time, a failed one leaves everything, and nobody is asked while AI is off', async (t) => {
  const server = await startAiServer(t)
  const provider = {
    id: 'mine',
    name: 'Mine',
    protocol: 'openAiCompatible',
    apiKey: testKey,
    baseUrl: server.url,
  } as const
  const notReady = 'AI settings are loading. Try again shortly.'
  assert.equal(messageOf(await aiSettings.configureProvider(provider, [])), notReady)
  await loadAiSettings()
  const [saved, second] = await Promise.all([
    aiSettings.configureProvider(provider, []),
    aiSettings.removeProvider('mine'),
  ])
  assert.deepEqual([saved.outcome, messageOf(second)], ['success', notReady])

  const before = store.get(agentSettingsProvider)
  assert.deepEqual(
    before?.providers.map(({ name }) => name),
    ['Mine'],
  )
  assert.equal(messageOf(await aiSettings.removeModel('other')), 'Configuration not found: other')
  assert.equal((await aiSettings.removeModel('  ')).outcome, 'failure')
  assert.deepEqual(store.get(agentSettingsProvider), before)

  const asked = server.requests.length
  await setAiEnabled(false)
  assert.match(messageOf(await agentConfigRepository.listProviderModels('mine')), /^AI is disabled\./)
  assert.equal((await agentConfigRepository.listProviders()).outcome, 'success')
  await setAiEnabled(true)
  assert.equal(server.requests.length, asked)
  assert.equal((await agentConfigRepository.listProviderModels('mine')).outcome, 'success')
})
