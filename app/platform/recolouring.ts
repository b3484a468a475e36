/**
 * Changes the colours of the whole window at once, while the picture of the old ones fades away over it. Did each part
 * fade by itself, the words would wait for what they stand in, and nobody could read them on a ground that has changed
 * already.
 */
export function recolour(change: () => void): void {
  const root = document.documentElement
  if (root.hasAttribute('data-reduce-motion') || matchMedia('(prefers-reduced-motion: reduce)').matches) {
    recolourAtOnce(change)
    return
  }
  const fade = document.startViewTransition(() => {
    recolourAtOnce(change)
    // Only the old picture is one: the window itself can be used at once.
    root.style.viewTransitionName = 'none'
  })
  // A window that nobody sees skips the fade, not the change.
  fade.ready.catch(() => {})
  void fade.finished.then(() => root.style.removeProperty('view-transition-name'))
}

export function recolourAtOnce(change: () => void): void {
  const root = document.documentElement
  root.toggleAttribute('data-recolours', true)
  change()
  // The new colours are taken on here, while no element may fade to them by itself.
  void getComputedStyle(root).color
  root.toggleAttribute('data-recolours', false)
}
