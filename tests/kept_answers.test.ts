import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { after, test } from 'node:test'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TimedWindow } from './timed_window.ts'

declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/page_lifecycle_window.ts')
after(() => rmSync(folder, { recursive: true }))

class AnsweredWindow extends TimedWindow {
  async send(form: string, answer: string): Promise<string> {
    const tab = await this.openTab(form)
    await this.type(form, 'Ada')
    await this.untilStored(tab, 'Ada')
    await (await this.page(form)).click('button')
    await this.until(answer)
    return tab
  }

  async untilKept(tabId: string, text: string): Promise<void> {
    const isKept = async () =>
      (await this.browser.core.askAnswers('read', { tabId, place: 1 }))?.text.includes(text)
    await eventually(isKept, true)
  }

  async go(steps: -1 | 1): Promise<void> {
    await this.run(async (by) => {
      const { navigation, state } = testTabs.tabInFront()
      const { currentIndex = 0 } = state.history
      const place = currentIndex + by
      // Until the engine has told of it, the page is no step that anybody could leave.
      await testTabs.until(() => testTabs.tabInFront().state.history.entries[currentIndex]?.engineId)
      navigation.go(by)
      await testTabs.until(() => {
        const { history, isLoading } = testTabs.tabInFront().state
        return history.currentIndex === place && !isLoading && navigation.hasArrived
      })
    }, steps)
  }

  async text(url: string): Promise<string> {
    return (await this.page(url)).evaluate(() => document.querySelector('p, button')?.textContent ?? '')
  }
}

test('the answer to a form is there after a power cut, reloads and steps, as it was, and nobody is asked for it', async (t) => {
  const asked: string[] = []
  const answer =
    (text: string) =>
    ({ method, url }: IncomingMessage, response: ServerResponse) => {
      asked.push(`${method} ${url}`)
      if (method === 'GET')
        return void response
          .writeHead(200, { 'content-type': 'text/html' })
          .end('<form method="post"><input><button>Send</button></form>')
      const page = `<meta charset="utf-8"><p id="text">${text}</p><script>text.append('!')</script><script nonce="a">
        text.append(document.cookie.includes('seen=no') ? ' new' : ' kept')
        document.cookie = 'seen='
      </script>`
      response
        .writeHead(200, {
          'content-type': 'text/html',
          'content-length': Buffer.byteLength(page),
          'content-security-policy': "script-src 'nonce-a'",
          'set-cookie': 'seen=no; max-age=1000',
        })
        .end(page)
    }
  const site = await startTestSite(t, {
    '/form': ({ headers }, response) =>
      void response
        .writeHead(200, { 'content-type': 'text/html' })
        .end(
          `<form method="post" action="http://127.0.0.1:${headers.host?.split(':')[1]}/sent"><input><button>Send</button></form>`,
        ),
    '/sent': answer('No. 984 谢谢'),
    '/same': answer('No. 985'),
    '/next': 'next',
  })
  const profile = newProfile()
  const window = await AnsweredWindow.open(t, folder, { profile })
  const form = site.url('/form').replace('127.0.0.1', 'localhost')
  const sent = await window.send(form, site.url('/sent'))
  await window.untilKept(sent, 'No. 984')
  const same = await window.openTab(site.url('/same'))
  await (await window.page(site.url('/same'))).click('button')
  await window.untilKept(same, 'No. 985')
  await window.killAll()
  assert.deepEqual(asked.splice(0), ['POST /sent', 'GET /same', 'POST /same'])

  const again = await AnsweredWindow.open(t, folder, { profile })
  await again.untilLoaded(same)
  assert.equal(await again.text(site.url('/same')), 'No. 985 kept')
  await again.go(-1)
  await eventually(() => again.text(site.url('/same')), 'Send')
  assert.deepEqual(asked.splice(0), ['GET /same'])
  await again.go(1)
  await eventually(() => again.text(site.url('/same')), 'No. 985 kept')

  await again.showTab(sent)
  const isThere = () => eventually(() => again.text(site.url('/sent')), 'No. 984 谢谢 kept')
  await isThere()
  const before = await again.page(site.url('/sent'))
  await before.evaluate(() => document.querySelector('p')?.remove())
  await again.run(() => testTabs.tabInFront().navigation.reload())
  await isThere()
  await again.load(site.url('/next'))
  await again.go(-1)
  await isThere()
  assert.deepEqual(asked, [])
})
