import { AgentPerson, storeModel } from '../tests/agent_person.ts'
import { startAiServer, testKey } from '../tests/ai_server.ts'
import { newProfile, openTestBrowser } from '../tests/test_browser.ts'
import { translateBy } from '../tests/translating_model.ts'
import { type Bench, serveHtml } from './bench.ts'

export const translationBenches: Bench[] = [
  {
    name: 'from the press to the original of a translated page, and to its translation again',
    unit: 'ms',
    aim: 'under 100',
    run: changeTimes,
  },
]

async function changeTimes(): Promise<number[]> {
  const ends: (() => unknown)[] = []
  const end = { after: (work: () => unknown) => void ends.push(work) }
  const paragraphs = Array.from(
    { length: 3000 },
    (_, index) => `<p>Der Absatz ${index} ist für alle Leser da`,
  )
  const { url, close } = await serveHtml(
    `<html lang="de"><meta charset="utf-8"><title>Seite</title>${paragraphs.join('')}`,
  )
  ends.push(close)
  try {
    const server = await startAiServer(end)
    translateBy(server, (text) =>
      text.replace('Der Absatz', 'Paragraph').replace('ist für alle Leser da', 'is here'),
    )
    const profile = newProfile()
    const provider = { protocol: 'openAiCompatible', baseUrl: server.url, apiKey: testKey } as const
    await storeModel(profile, { provider, model: 'small-model' })
    const person = new AgentPerson(await openTestBrowser(end, { profile }))
    const page = await person.openPage(url)
    const { window } = person
    const press = async () => {
      const changed = page.evaluate(`new Promise((resolve) => {
        const text = document.querySelector('p').firstChild
        const before = text.data
        const look = () =>
          text.data === before ? requestAnimationFrame(look) : resolve(performance.timeOrigin + performance.now())
        look()
      })`)
      const row = '[data-testid="browser-page-translate-action"]'
      await person.press('browser-page-menu-button')
      await window.waitForSelector(row)
      const pressed = window.$eval(
        row,
        (element) =>
          new Promise<number>((resolve) => {
            const note = () => resolve(performance.timeOrigin + performance.now())
            element.addEventListener('pointerup', note, { capture: true, once: true })
          }),
      )
      await window.locator(row).click()
      const time = Number(await changed) - (await pressed)
      // A menu on its way out would be taken for the next one.
      await window.waitForSelector(row, { hidden: true })
      return time
    }
    // The first one asks the model.
    await press()
    const times: number[] = []
    while (times.length < 10) times.push(await press())
    return times
  } finally {
    for (const work of ends.reverse()) await work()
  }
}
