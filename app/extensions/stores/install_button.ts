interface WatchedStore {
  readonly messageName: string
  /** By id. */
  readonly installed: readonly string[]
  readonly installedLabel: string
}

/**
 * Runs in the page of an extension in a store: finds the button that installs it, and tells the browser of each press in
 * the place of the store. Of an extension that is here, the button says so. This is the file to change when a store has a
 * new look.
 */
export function watchInstallButton({ messageName, ...news }: WatchedStore): void {
  const labels = /^(add to |get$|install|添加至|添加到|加到|获取|取得|安装|安裝)/i
  const buttons = 'button, [role="button"], a[class*="GetFirefoxButton"]'
  const world = globalThis as unknown as { vexlan: { send(name: string, value?: unknown): void } } & Record<
    string,
    { show(news: Omit<WatchedStore, 'messageName'>): void } | undefined
  >
  const running = world[messageName]
  if (running) {
    running.show(news)
    return
  }

  let known = news
  /** What stood there before. */
  const changed = new Map<Text, string>()
  const isInstallButton = (target: EventTarget) =>
    target instanceof Element &&
    target.matches(buttons) &&
    (target.matches('[data-extension], a') ||
      labels.test((target.textContent ?? '').trim()) ||
      [...changed.keys()].some((text) => target.contains(text)))
  const label = () => {
    const isInstalled = known.installed.some((id) => location.pathname.split('/').includes(id))
    for (const [text, before] of changed)
      if (!isInstalled || !text.isConnected) {
        if (text.data === known.installedLabel) text.data = before
        changed.delete(text)
      }
    if (!isInstalled) return
    for (const button of [...document.querySelectorAll(buttons)].filter(isInstallButton)) {
      const texts = document.createTreeWalker(button, NodeFilter.SHOW_TEXT)
      for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null)
        if (labels.test(text.data.trim()) && text.data !== known.installedLabel) {
          changed.set(text, text.data)
          text.data = known.installedLabel
        }
    }
  }
  world[messageName] = {
    show(news) {
      known = news
      label()
    },
  }
  label()
  new MutationObserver(label).observe(document, { subtree: true, childList: true })
  addEventListener(
    'click',
    (event) => {
      // Only the page itself can fake it, and only for its own extension.
      if (!event.isTrusted || !event.composedPath().some(isInstallButton)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      world.vexlan.send(messageName, location.href)
    },
    { capture: true },
  )
}
