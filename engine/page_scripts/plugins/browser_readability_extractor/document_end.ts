import { installedHost } from '../../plugin_host/installed_host.ts'
import { looksLikeArticle } from './looks_like_article.ts'

const id = 'browser_readability_extractor'
const host = installedHost()

host?.register({ id, commandsComeLater: true })

/** Some pages fetch their text only when everything else is there. */
function tellOfArticle(isLastLook: boolean): void {
  requestIdleCallback(() => {
    if (looksLikeArticle(document)) host?.emit(id, 'readerAvailable', { url: location.href })
    else if (!isLastLook) addEventListener('load', () => tellOfArticle(true), { once: true })
  })
}

if (self === top) tellOfArticle(document.readyState === 'complete')
