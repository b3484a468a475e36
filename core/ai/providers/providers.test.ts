import assert from 'node:assert/strict'
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import * as calls from '../../../protocol/agent_config.ts'
import { Handle } from '../../../protocol/wire/wire.ts'
import { startAiServer, testKey, testModels } from '../../../tests/ai_server.ts'
import { testCore } from '../../runtime/test_core.ts'

const store = Handle.standing('AgentConfigStore')

async function testProviders(folder?: string) {
  const core = testCore(folder)
  await core.open()
  const provider = (baseUrl: string, changes: Partial<calls.ProviderConfigInput> = {}) => ({
    id: 'mine',
    name: 'Mine',
    protocol: 'openAiCompatible' as const,
    apiKey: testKey,
    baseUrl,
    ...changes,
  })
  const model = (name: string, changes: Partial<calls.AgentModelConfig> = {}): calls.AgentModelConfig => ({
    id: `mine:${name}`,
    displayName: name,
    providerId: 'mine',
    providerModel: name,
    contextWindow: 128_000n,
    maxInputTokens: undefined,
    maxOutputTokens: undefined,
    temperature: undefined,
    capabilities: { entries: [] },
    ...changes,
  })
  const used = async () => (await core.call(calls.listAgents, { store }))[0]?.modelId
  return { ...core, provider, model, used }
}

test('every protocol lists its models to the last page, and tells those that are not for chat', async (t) => {
  const server = await startAiServer(t)
  server.state.models = [...testModels, 'a', 'b', 'c', 'd']
  const { call, provider } = await testProviders()
  for (const protocol of calls.ProviderProtocol.members) {
    const models = await call(calls.discoverProviderModels, {
      store,
      provider: provider(server.url, { protocol }),
    })
    assert.deepEqual(
      models.map(({ id }) => id),
      server.state.models,
      protocol,
    )
    const kinds = models.map(({ specification }) => specification?.kind)
    assert.deepEqual(kinds.slice(0, 3), ['chat', undefined, 'unsupported'], protocol)
  }
  for (const failure of [401, 503] as const) {
    server.failures.push(failure)
    const asked = call(calls.discoverProviderModels, { store, provider: provider(server.url) })
    await assert.rejects(asked, new RegExp(`HTTP ${failure}`))
  }
})

test('a key stays in the core, and serves only the host that it was typed for', async (t) => {
  const [server, other] = [await startAiServer(t), await startAiServer(t)]
  const first = await testProviders()
  const { call, provider, model } = first
  await call(calls.configureProvider, { store, provider: provider(server.url), models: [model('gpt-5')] })
  assert.equal((await call(calls.listProviders, { store }))[0]?.apiKey, calls.storedKeyMark)
  const same = provider(server.url, { name: 'New name', apiKey: calls.storedKeyMark })
  await call(calls.configureProvider, { store, provider: same, models: [model('gpt-5')] })
  assert.equal(server.requests.at(-2)?.headers.authorization, `Bearer ${testKey}`)
  await assert.rejects(
    call(calls.discoverProviderModels, { store, provider: { ...same, baseUrl: other.url } }),
    /401/,
  )
  assert.ok(other.requests.every(({ headers }) => !headers.authorization?.includes(testKey)))

  first.core.close()
  for (const name of readdirSync(first.folder))
    assert.ok(!readFileSync(join(first.folder, name), 'latin1').includes(testKey), name)
  const second = await testProviders(first.folder)
  await second.call(calls.listProviderModels, { store, providerId: 'mine' })
  second.core.close()
  rmSync(join(first.folder, 'ai-keys.secret'))
  const third = await testProviders(first.folder)
  await assert.rejects(third.call(calls.listProviderModels, { store, providerId: 'mine' }), /401/)
  assert.equal((await third.call(calls.listProviders, { store }))[0]?.apiKey, '')
  assert.equal((await third.call(calls.listModels, { store })).length, 1)
})

test('a wrong key is told also where anybody may read the list', async (t) => {
  const server = await startAiServer(t)
  server.state.isListPublic = true
  const { call, provider, model } = await testProviders()
  const configure = (apiKey: string) =>
    call(calls.configureProvider, {
      store,
      provider: provider(server.url, { apiKey }),
      models: [model('gpt-5')],
    })
  await assert.rejects(configure('wrong'), /HTTP 401/)
  await configure(testKey)
})

test('a server of the person’s own needs neither a key nor a list', async (t) => {
  const server = await startAiServer(t)
  Object.assign(server.state, { needsKey: false, hasModelList: false })
  const { call, provider, model } = await testProviders()
  const configure = (models: calls.AgentModelConfig[]) =>
    call(calls.configureProvider, { store, provider: provider(server.url, { apiKey: '' }), models })
  await assert.rejects(configure([]), /HTTP 404/)
  await configure([model('typed-by-hand')])
  assert.equal((await call(calls.listModels, { store }))[0]?.contextWindow, 128_000n)
  await assert.rejects(
    call(calls.discoverProviderModels, { store, provider: provider('http://api.example.com/v1') }),
    /must not get a key/,
  )
})

test('an assistant always has a model while there is one, and one that can use tools where it can', async (t) => {
  const server = await startAiServer(t)
  const { call, provider, model, used, folder } = await testProviders()
  const tools = { capabilities: { entries: [{ capability: 'toolCalling', isSupported: true }] } } as const
  const models = [model('plain'), model('able', tools), model('other', tools)]
  await call(calls.configureProvider, { store, provider: provider(server.url), models })
  assert.equal(await used(), 'mine:able')
  await call(calls.setAgentModel, { store, agentId: 'assistant', modelId: 'mine:other' })
  await call(calls.removeModel, { store, id: 'mine:able' })
  assert.equal(await used(), 'mine:other')
  await call(calls.removeModel, { store, id: 'mine:other' })
  assert.equal(await used(), 'mine:plain')
  await assert.rejects(call(calls.addModel, { store, model: model('plain') }), /duplicate/)
  const other = provider(server.url, { id: 'other' })
  await assert.rejects(
    call(calls.configureProvider, { store, provider: other, models: [model('plain')] }),
    /duplicate/,
  )
  assert.equal((await call(calls.listModels, { store }))[0]?.providerId, 'mine')
  await call(calls.removeProvider, { store, id: 'mine' })
  assert.equal(await used(), '')

  writeFileSync(join(folder, 'browser-ai-enabled.txt'), 'false')
  const before = server.requests.length
  await assert.rejects(
    call(calls.discoverProviderModels, { store, provider: provider(server.url) }),
    /disabled/,
  )
  assert.equal(server.requests.length, before)
})
