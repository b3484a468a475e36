const box = document.querySelector('input')
chrome.storage.local.get('loud').then(({ loud = false }) => {
  box.checked = loud
})
box.onchange = () => chrome.storage.local.set({ loud: box.checked })

const { id, url } = await chrome.tabs.getCurrent()
const [found] = await chrome.tabs.query({ url: chrome.runtime.getURL('options.html') })
await chrome.runtime.sendMessage(`${new URL(url).pathname} ${found.id === id}`)
