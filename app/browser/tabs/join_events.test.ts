import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { WebViewEvents } from '../../webview/web_view_events.ts'
import { joinEvents } from './join_events.ts'

/** Joins a part for each callback given. */
function join<N extends keyof WebViewEvents>(name: N, callbacks: readonly WebViewEvents[N][]) {
  const failures: string[] = []
  const view = { ignoreIfClosed: (error: Error) => void failures.push(error.message) }
  const joined = joinEvents(callbacks.map((callback) => ({ [name]: callback })))[name]
  const page = view as unknown as VexlanWebViewController
  return { raise: joined as NonNullable<Partial<WebViewEvents>[N]>, page, failures }
}

test('everybody hears news at once, also behind one who fails or takes long', async () => {
  const heard: string[] = []
  const { raise, page, failures } = join('onLoadStop', [
    () => {
      throw new Error('first')
    },
    async () => {
      heard.push('second')
      await new Promise(() => {})
    },
    () => {
      heard.push('third')
    },
  ])
  raise(page)
  assert.deepEqual(heard, ['second', 'third'])
  await undefined
  assert.deepEqual(failures, ['first'])
})

test('a question goes to the next one only when the one before had nothing to say, or failed', async () => {
  const asked: string[] = []
  const answer = (name: string, value?: boolean) => async () => {
    asked.push(name)
    await Promise.resolve()
    if (name === 'failing') throw new Error(name)
    return value
  }
  const manner = { disposition: 'new_popup', hasOpener: false }
  const callbacks = [answer('failing'), answer('silent'), answer('refusing', false), answer('never', true)]
  const { raise, page, failures } = join('onCreateWindow', callbacks)
  assert.equal(await raise(page, { isForMainFrame: true, request: {}, windowId: 1 }, manner), false)
  assert.deepEqual({ asked, failures }, { asked: ['failing', 'silent', 'refusing'], failures: ['failing'] })
})

test('nobody is asked any more about a page in whose place another one is wanted', async () => {
  const slow = Promise.withResolvers<undefined>()
  const asked: unknown[] = []
  const { raise, page } = join('shouldOverrideUrlLoading', [
    (_, { request }) => (request.url === 'https://a.test/' ? slow.promise : undefined),
    (_, { request }) => {
      asked.push(request.url)
      return 'ALLOW'
    },
  ])
  const goTo = (url: string, isForMainFrame = true) => raise(page, { isForMainFrame, request: { url } })
  const first = goTo('https://a.test/')
  await Promise.all([goTo('mailto:b@b.test'), goTo('https://frame.test/', false), goTo('https://b.test/')])
  slow.resolve(undefined)
  assert.equal(await first, undefined)
  assert.deepEqual(asked, ['mailto:b@b.test', 'https://frame.test/', 'https://b.test/'])
})
