chrome.runtime.onMessage.addListener((message, _, respond) => respond(`${message} back`))
