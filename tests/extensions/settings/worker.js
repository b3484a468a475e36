chrome.runtime.onInstalled.addListener(() => {
  chrome.contextMenus.create({ id: 'look up', title: 'Look up', contexts: ['page', 'link'] })
  chrome.contextMenus.create({ id: 'find', title: 'Find %s', contexts: ['selection'] })
  chrome.contextMenus.create({ id: 'picture', title: 'Look at it', contexts: ['image'] })
  chrome.contextMenus.create({ id: 'loud', title: 'Loud', type: 'checkbox', contexts: ['action'] })
})

/** What has happened last stands on the button. */
const show = (text) => chrome.action.setBadgeText({ text })
chrome.contextMenus.onClicked.addListener(({ menuItemId, linkUrl, checked }, tab) =>
  show([menuItemId, linkUrl && new URL(linkUrl).pathname, checked, typeof tab.id].filter(Boolean).join(' ')),
)
chrome.commands.onCommand.addListener((name) => show(name))
chrome.runtime.onMessage.addListener((message, { tab }) => void show(`${message} ${typeof tab?.id}`))
