// The window asks for a step, as the person would with a button here.
const connect = () =>
  new Promise((resolve) => {
    chrome.runtime.connect({ name: 'panel' }).onMessage.addListener(resolve)
  })
addEventListener('message', async ({ data, source, origin }) => {
  const found = data === 'connect' ? await connect() : await chrome.runtime.sendMessage(data)
  source.postMessage({ step: data, found }, origin)
})
