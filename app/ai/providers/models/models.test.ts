import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  type AgentModelConfig,
  type DiscoveredModel,
  unknownModel,
} from '../../../../protocol/agent_config.ts'
import { en } from '../../../l10n/en.ts'
import { modelConfigFromDiscovered } from './model_config.ts'
import { readModelParameters } from './model_parameters.ts'
import { summarizeModel } from './model_summary.ts'

const model = (facts: Partial<DiscoveredModel>): DiscoveredModel => ({
  ...unknownModel('gpt-4o'),
  displayName: 'GPT-4o',
  ...facts,
})

test('a model tells what its name does not, and no number that is rounded', () => {
  const lines = (facts: Partial<DiscoveredModel>, config?: AgentModelConfig) => {
    const { names, measures } = summarizeModel(model(facts), config, en.agentSettings.modelDetails)
    return [...names, ...measures]
  }
  const cases: readonly (readonly [Partial<DiscoveredModel>, readonly string[]])[] = [
    [{}, []],
    [{ displayName: ' ' }, []],
    [{ displayName: 'Omni', secondaryName: 'GPT 4O', publisher: 'Maker' }, ['gpt-4o', 'Publisher: Maker']],
    [{ secondaryName: 'Omni', publisher: 'Maker' }, ['Omni']],
    [
      { contextWindow: 128_000n, maxInputTokens: 128_000n, maxOutputTokens: 16_384n },
      ['128K tokens context · 16384 tokens max output'],
    ],
    [
      { contextWindow: 1_050_000n, maxInputTokens: 1_500_000n, maxOutputTokens: 131_072n },
      ['1050K tokens context · 1.5M tokens max input · 131072 tokens max output'],
    ],
    [{ priceCurrency: 'USD', inputPrice: 2.5, outputPrice: 10 }, ['Input 2.5 / output 10 USD / M tokens']],
    [{ priceCurrency: 'USD', inputPrice: -1 }, []],
    [{ inputPrice: 1 }, []],
  ]
  for (const [facts, expected] of cases) assert.deepEqual(lines(facts), expected, expected.join())

  const config = modelConfigFromDiscovered(model({ contextWindow: 8000n }), 'mine')
  assert.deepEqual(lines({}, config), ['8K tokens context'])
})

test('the parameters of a model are counts and a temperature, or nothing', () => {
  const empty = { contextWindow: '', maxInputTokens: '', maxOutputTokens: '', temperature: '' }
  const largest = 2n ** 64n - 1n
  const cases = [
    [{}, {}],
    [
      { contextWindow: ' 128000 ', maxOutputTokens: '0x4000', temperature: '2' },
      { contextWindow: 128_000n, maxOutputTokens: 16_384n, temperature: 2 },
    ],
    [{ contextWindow: `${largest}` }, { contextWindow: largest }],
    [
      { maxInputTokens: '9', contextWindow: '5' },
      { maxInputTokens: 9n, contextWindow: 5n },
    ],
    ...['0', '-5', '1.5', 'abc', '0b1', `${largest + 1n}`].map((text) => [
      { contextWindow: text },
      undefined,
    ]),
    [{ maxOutputTokens: '200000', contextWindow: '128000' }, undefined],
    ...['2.01', '-0.1', 'NaN', '0x1', 'Infinity'].map((text) => [{ temperature: text }, undefined]),
  ] as const
  const none = {
    contextWindow: undefined,
    maxInputTokens: undefined,
    maxOutputTokens: undefined,
    temperature: undefined,
  }
  for (const [typed, expected] of cases)
    assert.deepEqual(readModelParameters({ ...empty, ...typed }), expected && { ...none, ...expected })
})
