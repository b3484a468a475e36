chrome.runtime.onMessage.addListener((question, _, respond) => respond(question.length))
const tell = async (text) => chrome.tabs.sendMessage((await chrome.tabs.getCurrent()).id, text)

async function writeNote() {
  const from = await chrome.runtime.sendMessage({ note: 'milk' })
  const { note } = await chrome.storage.local.get('note')
  await tell(`${chrome.i18n.getMessage('saved', note)} ${from.join()}`)
  const port = chrome.runtime.connect({ name: 'echo' })
  port.onMessage.addListener(tell)
  port.postMessage('of the port')
  chrome.tabs.onCreated.addListener(({ pendingUrl }) => tell(`another tab ${pendingUrl ?? ''}`.trim()))
  await chrome.tabs.create({ active: false })
}
writeNote().catch((error) => tell(error.stack))
