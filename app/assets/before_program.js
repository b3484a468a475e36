// Runs while the program is on its way.

// A library asks at its start whether the person's language exists. The engine would read all that it knows of dates for
// that, and every start would wait 20 ms for it.
Intl.DateTimeFormat.supportedLocalesOf = Intl.getCanonicalLocales

// This window shows nothing but this document: everything else belongs in a page of its own.
navigation.addEventListener('navigate', (event) => {
  if (!event.destination.sameDocument && event.navigationType !== 'reload') event.preventDefault()
})

// Whoever starts the browser may type at once, and the program enters it where it belongs.
const earlyKeys = []
const keepKey = (event) => {
  if (document.activeElement === document.body && earlyKeys.length < 1000) earlyKeys.push(event)
}
addEventListener('keydown', keepKey, true)
globalThis.takeEarlyKeys = () => {
  removeEventListener('keydown', keepKey, true)
  return earlyKeys.splice(0)
}

// A program that can't be loaded, or fails before it shows anything, must not leave an empty window. Should it begin
// after all, it clears this away.
addEventListener(
  'error',
  ({ message = 'a file is missing' }) => {
    const root = document.getElementById('root')
    if (!root || root.hasChildNodes()) return
    const reason = document.createElement('p')
    reason.textContent = `Vexlan 无法启动 / Vexlan could not start: ${message}`
    const retry = document.createElement('button')
    retry.textContent = '重试 / Retry'
    retry.onclick = () => location.reload()
    const page = document.createElement('main')
    page.dataset.startup = 'failed'
    page.style.cssText =
      'display:grid;place-content:center;justify-items:center;gap:16px;height:100vh;padding:24px'
    page.append(reason, retry)
    root.append(page)
  },
  true,
)
