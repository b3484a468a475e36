/**
 * Runs in the page of an extension in a store: finds the button that installs it, and tells the browser of each press in
 * the place of the store. This is the file to change when a store has a new look.
 */
export function watchInstallButton(messageName: string): void {
  const labels = /^(add to |get$|install|添加至|添加到|加到|获取|取得|安装|安裝)/i
  const world = globalThis as unknown as { vexlan: { send(name: string, value?: unknown): void } }
  const isInstallButton = (target: EventTarget) =>
    target instanceof Element &&
    target.matches('button, [role="button"]') &&
    (target.hasAttribute('data-extension') || labels.test((target.textContent ?? '').trim()))
  if (Object.hasOwn(globalThis, messageName)) return
  Object.defineProperty(globalThis, messageName, { value: true })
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
