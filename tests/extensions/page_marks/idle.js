const mark = (name, value) => {
  document.documentElement.dataset[name] = JSON.stringify(value)
}
mark('begun', [begunAt, greeting, chrome.runtime.getManifest().version, typeof ofPage])

// Some extensions take the browser for another one without these.
const { i18n, storage, dom, runtime } = chrome
i18n
  .detectLanguage('Das ist ein Satz in einer anderen Sprache')
  .then(({ languages: [{ language }] }) =>
    mark('has', [
      language,
      typeof storage.session.setAccessLevel,
      typeof dom.openOrClosedShadowRoot,
      runtime.getURL('/').includes(`//${i18n.getMessage('@@extension_id')}/`),
    ]),
  )

const port = chrome.runtime.connect({ name: 'count' })
port.onMessage.addListener((count) => mark('count', count))
port.postMessage('next')

chrome.runtime.sendMessage({ question: 'who' }, ({ events, ...answer }) => {
  mark('events', events)
  mark('answer', answer)
})
chrome.storage.local.get({ visits: 0 }).then(({ visits }) => mark('visits', typeof visits))
chrome.storage.local.get({ left: '' }).then(({ left }) => mark('left', left))
addEventListener('pagehide', () => chrome.storage.local.set({ left: location.pathname }))
chrome.runtime.onMessage.addListener((message, sender, respond) => {
  const isOwn = sender.id === chrome.runtime.id && sender.url === chrome.runtime.getURL('worker/worker.js')
  respond([message, isOwn])
})

const panel = document.createElement('iframe')
panel.src = chrome.runtime.getURL('shown/panel.html')
addEventListener('message', async ({ data }) => {
  const ofWorker = await fetch(chrome.runtime.getURL('worker/worker.js')).then(
    () => 'open',
    () => 'closed',
  )
  mark('panel', [data, ofWorker])
})
document.body.append(panel)
