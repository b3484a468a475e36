// The window asks for a step, as the person would with a button here.
addEventListener('message', async ({ data, source, origin }) => {
  source.postMessage({ step: data, found: await chrome.runtime.sendMessage(data) }, origin)
})
