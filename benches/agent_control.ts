import { setTimeout as pause } from 'node:timers/promises'
import { type Bench, repeat } from './bench.ts'

export const agentControlBenches: Bench[] = [
  {
    name: 'an assistant types on after the person has pressed in its page',
    unit: 'ms',
    aim: 'under 300',
    run: takeoverTimes,
  },
]

const form = 'http://forms.test/address'

/** From the press to the last letters of the assistant, by the page's own clock. */
async function takeoverTimes(): Promise<number[]> {
  const ends: (() => unknown)[] = []
  const { openAgentWorld } = await import('../tests/agent_world.ts')
  const { person, play } = await openAgentWorld({ after: (end) => void ends.push(end) })
  play({
    async steps({ use }) {
      const view = await use('pageObserve', {})
      const references = view.match(/(?<=textbox [^\n]*\[)d\d+e\d+(?=\])/g) ?? []
      const steps = Array.from({ length: 20 }, (_, step) => ({
        do: 'type',
        ref: references[step % references.length],
        text: `Word ${step}`,
      }))
      return use('pageAct', { steps })
    },
  })
  const times = await repeat(5, async () => {
    const page = await person.openPage(form)
    await page.evaluate(`globalThis.times = { pressed: 0, typed: 0 }
      addEventListener('pointerdown', ({ isTrusted }) => { if (isTrusted) times.pressed = performance.now() }, true)
      addEventListener('input', () => { times.typed = performance.now() }, true)`)
    await person.askInNewChat('Fill in these fields.')
    await person.closeChat()
    await page.waitForFunction('times.typed > 0', { polling: 10 })
    await page.click('h1')
    await pause(1000)
    const time = (await page.evaluate('Math.max(0, times.typed - times.pressed)')) as number
    const isLastThere = await page.evaluate(
      "[...document.querySelectorAll('input')].some((field) => field.value === 'Word 19')",
    )
    if (isLastThere) throw new Error('it had done everything before the press')
    await person.returnTab()
    await person.waitForEnd()
    return time
  })
  for (const end of ends.reverse()) await end()
  return times
}
