import { describe } from './describe.js'

/** Helps in every page whose address asks for it, and says there what has come of it. */
chrome.tabs.onUpdated.addListener(async (tabId, { status }, { url }) => {
  if (status !== 'complete' || !url?.includes('/help')) return
  const target = { tabId }
  await chrome.scripting.insertCSS({ target, css: 'h1 { color: rgb(7, 8, 9) }' })
  const [{ result: title }] = await chrome.scripting.executeScript({ target, func: () => document.title })
  const [{ result: ofPage }] = await chrome.scripting.executeScript({
    target,
    world: 'MAIN',
    func: (name) => window[name],
    args: ['ofPage'],
  })
  await chrome.scripting.executeScript({ target, files: ['listener.js'] })
  const heard = await chrome.tabs.sendMessage(tabId, 'hello')
  const elsewhere = await chrome.scripting
    .executeScript({ target: { tabId: tabId + 1000 }, func: () => 1 })
    .catch((error) => error.message)
  const picture = await chrome.tabs.captureVisibleTab().catch((error) => error.message)
  const tabs = await chrome.tabs.query({ currentWindow: true })
  const found = { title, picture, ofPage, heard, elsewhere, tabs: tabs.map(describe) }
  await chrome.scripting.executeScript({
    target,
    func: (text) => {
      document.documentElement.dataset.found = text
    },
    args: [JSON.stringify(found)],
  })
})
