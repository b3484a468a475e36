importScripts('helper.js')

chrome.runtime.onInstalled.addListener(({ reason, previousVersion }) =>
  remember(`${reason} ${previousVersion ?? ''}`),
)
chrome.runtime.onStartup.addListener(() => remember('startup'))

chrome.runtime.onMessage.addListener((message, { tab, frameId, url }, respond) => {
  if (message.question === 'who')
    happened().then((events) => respond({ events, tab: typeof tab.id, frameId, path: new URL(url).pathname }))
  return true
})

chrome.runtime.onConnect.addListener((port) => {
  port.onMessage.addListener(async () => {
    const { visits = 0 } = await chrome.storage.local.get('visits')
    await chrome.storage.local.set({ visits: visits + 1 })
    port.postMessage([port.name, visits + 1])
  })
})
