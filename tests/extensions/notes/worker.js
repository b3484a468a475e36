chrome.runtime.onMessage.addListener(({ note }, { tab, url, frameId }, respond) => {
  chrome.storage.local.set({ note }).then(() => respond([tab.title, new URL(url).protocol, frameId > 0]))
  return true
})
chrome.runtime.onConnect.addListener((port) => {
  port.onMessage.addListener((word) => port.postMessage(`${port.name} ${word}`))
})
