const list = document.querySelector('ul')

for (const { id, title } of await chrome.tabs.query({})) {
  const close = document.createElement('button')
  close.textContent = `Close ${title}`
  close.onclick = () => chrome.tabs.remove(id).then(() => close.parentNode.remove())
  const line = document.createElement('li')
  line.append(close)
  list.append(line)
}
document.querySelector('#badge').onclick = () => chrome.action.setBadgeText({ text: '3' })
document.querySelector('#bookmarks').onclick = async ({ target }) => {
  target.textContent = await chrome.permissions.request({ permissions: ['bookmarks'] })
}
