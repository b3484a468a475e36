import type { Page } from 'puppeteer-core'
import { askModel } from '../core/ai/providers/ask_model.ts'
import { startAiServer, testKey } from '../tests/ai_server.ts'
import { type Bench, inBrowser, repeat } from './bench.ts'

export const aiBenches: Bench[] = [
  {
    name: 'first frame with a list of 500 models after the provider has told them',
    unit: 'ms',
    aim: 'under 100',
    run: () => inModelList(listTimes),
  },
  {
    name: 'first frame with what a search among 500 models has found',
    unit: 'ms',
    aim: 'the next one, under 34',
    run: () => inModelList(searchTimes),
  },
  { name: 'first word of a model through the core', unit: 'ms', aim: 'under 5', run: firstWordTimes },
]

type AiServer = Awaited<ReturnType<typeof startAiServer>>

async function withAiServer(measure: (server: AiServer) => Promise<number[]>): Promise<number[]> {
  const ends: (() => unknown)[] = []
  const figures = await measure(await startAiServer({ after: (end) => ends.push(end as () => unknown) }))
  for (const end of ends) end()
  return figures
}

/** In the wizard, with all models of a provider before the person. */
function inModelList(
  measure: (window: Page, toldAtMs: () => number) => Promise<number[]>,
): Promise<number[]> {
  return withAiServer((server) =>
    inBrowser(async ({ window }) => {
      const models = Array.from({ length: 500 }, (_, index) => `model-${index}`)
      let toldAtMs = 0
      Object.defineProperty(server.state, 'models', {
        get() {
          toldAtMs = performance.timeOrigin + performance.now()
          return models
        },
      })
      await window.setViewport({ width: 1280, height: 800 })
      const press = (key: string) => window.locator(`[data-testid="${key}"]:not([inert] *)`).click()
      for (const key of [
        'settings',
        'browser-settings-category-6',
        'browser-settings-agent-settings-row',
        'agent-provider-template-deepseek',
        'agent-provider-base-url',
      ])
        await press(key)
      await window.evaluate("document.execCommand('selectAll')")
      await window.keyboard.type(server.url)
      await press('agent-provider-api-key')
      await window.keyboard.type(testKey)
      await press('agent-provider-discover')
      await window.waitForSelector('[data-testid="agent-provider-model-model-0"]')
      // Resolves with the times before and of the second frame for which it holds: the first one has been drawn then.
      await window.evaluate(`globalThis.drawnAfter = async (act, isThere) => {
        const nextFrame = () => new Promise(requestAnimationFrame)
        const began = performance.now()
        act()
        do await nextFrame()
        while (!isThere())
        return [began, await nextFrame()].map((time) => performance.timeOrigin + time)
      }`)
      return measure(window, () => toldAtMs)
    }, 'app/main.tsx'),
  )
}

function listTimes(window: Page, toldAtMs: () => number): Promise<number[]> {
  return repeat(7, async () => {
    await window.locator('[data-testid="agent-provider-back"]:not([inert] *)').click()
    await window.waitForSelector('[data-testid="agent-provider-model-list"]', { hidden: true })
    // The list of before goes with the connection that it belonged to.
    await window.locator('[data-testid="agent-provider-api-key"]').click()
    await window.keyboard.type(' ')
    const [, drawnAtMs] = (await window.evaluate(`drawnAfter(
      () => document.querySelector('[data-testid="agent-provider-discover"]').click(),
      () => document.querySelector('[data-testid="agent-provider-model-list"]'))`)) as [number, number]
    return drawnAtMs - toldAtMs()
  })
}

async function searchTimes(window: Page): Promise<number[]> {
  await window.locator('[data-testid="agent-provider-model-search"]').click()
  const first = `document.querySelector('[data-testid="agent-provider-model-list"] label').dataset.testid`
  return repeat(7, async () => {
    const [beganAtMs, drawnAtMs] = (await window.evaluate(
      `drawnAfter(() => document.execCommand('insertText', false, '7'), () => ${first}.endsWith('-7'))`,
    )) as [number, number]
    await window.evaluate(
      `drawnAfter(() => document.execCommand('selectAll') && document.execCommand('delete'), () => ${first}.endsWith('-0'))`,
    )
    return drawnAtMs - beganAtMs
  })
}

function firstWordTimes(): Promise<number[]> {
  return withAiServer(async ({ url, replies }) => {
    let sentAt = 0
    const ask = async () => {
      replies.push({
        // Asked for right before it is sent.
        get text() {
          sentAt = performance.now()
          return ['Yes']
        },
      })
      const answer = askModel({
        connection: { protocol: 'openAiCompatible', baseUrl: url, apiKey: testKey },
        model: 'small-model',
        prompt: [{ role: 'user', content: [{ type: 'text', text: 'Hello' }] }],
        signal: new AbortController().signal,
      })
      let heardAt = 0
      for await (const part of answer) if (part.type === 'text-delta') heardAt ||= performance.now()
      return heardAt - sentAt
    }
    // The first question loads what speaks the protocol.
    await ask()
    return repeat(9, ask)
  })
}
