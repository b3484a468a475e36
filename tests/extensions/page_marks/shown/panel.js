parent.postMessage(document.title, '*')
