import { proxySignIn } from '../../../../protocol/host_channels.ts'
import { nowhere } from '../../../../protocol/nowhere.ts'
import type { HttpAuthResponse } from '../../../../protocol/page_views.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { openWebView } from '../../../webview/page_view.ts'
import { addTabPageService } from '../../tabs/page_services.ts'

let isFirst = true

/**
 * A site can come out of its own worker, and what that asks for a proxy refuses without a question. Any page that comes
 * through the proxy signs in for all sites, but after a start there may have been none yet.
 */
addTabPageService(({ isPrivate }) => ({
  async onLoadStop(page, url) {
    if (!isFirst || isPrivate || !/^https?:/.test(url ?? '')) return
    isFirst = false
    const hasWorker = await page.evaluateJavascript('!!navigator.serviceWorker?.controller')
    if (hasWorker !== true || !(await callHost(proxySignIn.isOnWayTo, url as string))) return
    await signInWithEmptyPage()
    if (await callHost(proxySignIn.isDoneFor, url as string)) await page.reload()
  },
}))

async function signInWithEmptyPage(): Promise<void> {
  const ended = Promise.withResolvers<void>()
  let given: HttpAuthResponse | undefined
  const page = openWebView({
    firstUrl: nowhere,
    async onReceivedHttpAuthRequest(_, { protectionSpace: { host, port = 80 } }) {
      given = await callHost(proxySignIn.find, { host, port, refused: given })
      return given
    },
    onReceivedError: () => ended.resolve(),
    onLoadStop: (_, url) => {
      if (url === nowhere) ended.resolve()
    },
  })
  page.loadUrl({ url: nowhere }).catch(page.ignoreIfClosed)
  await ended.promise
  page.close()
}
