chrome.runtime.onMessage.addListener(({ note }, { tab, url, frameId }, respond) => {
  chrome.storage.local
    .set({ note })
    .then(() => chrome.runtime.sendMessage('Is it there?'))
    .then((answer) => respond([tab.title, new URL(url).protocol, frameId > 0, answer]))
  return true
})
chrome.runtime.onConnect.addListener((port) => {
  port.onMessage.addListener((word) => port.postMessage(`${port.name} ${word}`))
})
