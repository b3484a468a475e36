import type { WebResourceError, WebResourceRequest } from '../../../protocol/web_view/web_view.ts'
import { pair } from '../../l10n/l10n.ts'

/** Why a tab shows no page. */
export class PageLoadFailure extends Error {
  readonly request: WebResourceRequest
  readonly error: WebResourceError

  constructor(request: WebResourceRequest, error: WebResourceError) {
    super(describeLoadFailure(request, error))
    this.name = 'PageLoadFailure'
    this.request = request
    this.error = error
  }
}

export function describeLoadFailure(request: WebResourceRequest, error: WebResourceError): string {
  const [description, url] = [error.description.trim(), request.url.trim()]
  if (description !== '') return url === '' ? description : `${description} (${url})`
  return url === ''
    ? pair('网页加载失败，请重试。', 'Could not load the webpage. Try again.')
    : pair(`网页加载失败：${url}`, `Could not load webpage: ${url}`)
}
