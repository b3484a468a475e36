import { holdsSecrets } from '../agent/secret_fields.ts'
import { world } from '../world.ts'

const patienceMs = 10_000

/**
 * The page as it stands, for whoever can't have what its server has sent. Its scripts have done their work: a second time,
 * they would do it on top of that.
 */
world.answer('standingPage', async () => {
  if (document.readyState !== 'complete')
    await new Promise((resolve) => {
      addEventListener('load', resolve, { once: true })
      setTimeout(resolve, patienceMs)
    })
  if (document.contentType !== 'text/html' || holdsSecrets({ isShown: false })) return undefined
  // In a document of its own, nothing of the copy loads or runs.
  const copy = document.implementation.createHTMLDocument().importNode(document.documentElement, true)
  for (const element of copy.querySelectorAll('script, noscript')) element.remove()
  return (document.compatMode === 'CSS1Compat' ? '<!DOCTYPE html>' : '') + copy.outerHTML
})
