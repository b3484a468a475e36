const panel = document.createElement('iframe')
panel.src = chrome.runtime.getURL('shown/panel.html')
const pen = new Image()
pen.src = chrome.runtime.getURL('shown/pen.svg')
const box = document.createElement('div')
box.attachShadow({ mode: 'open' }).innerHTML =
  '<style>b { opacity: 0.5 }</style><b style="position: fixed">Notes</b>'
document.body.append(panel, pen, box)

const done = new Set()
const say = (what) => {
  done.add(what)
  document.documentElement.dataset.notes = JSON.stringify([...done].sort())
}
pen.onload = () => say('the pen is there')
pen.onerror = () => say('no pen')
chrome.storage.onChanged.addListener(({ note }) => say(`stored: ${note.newValue}`))
chrome.runtime.onMessage.addListener((message) => say(message))
