const usableTags =
  'a[href], area[href], button, input:not([type="hidden" i]), select, textarea, summary, canvas, video, audio'
const usableRoles =
  'button checkbox combobox gridcell link listbox menuitem menuitemcheckbox menuitemradio option radio searchbox slider spinbutton switch tab textbox treeitem'
const usable = [
  usableTags,
  '[onclick], [contenteditable=""], [contenteditable="true" i], [contenteditable="plaintext-only" i]',
  ...usableRoles
    .split(' ')
    .map((role) => (role === 'gridcell' ? '[role="gridcell"][tabindex]' : `[role="${role}"]`)),
  '[tabindex="0"]:not([role])',
].join(', ')

/** What a script listens to says so by the pointer alone. */
const clickable = new WeakSet<Element>()

export function isUsable(element: Element): boolean {
  return clickable.has(element) || element.matches(usable)
}

/** For an element in sight, with its style: to look at those of all would take too long. */
export function looksClickable(element: Element, { cursor }: CSSStyleDeclaration): boolean {
  if (cursor !== 'pointer' || element.closest('label')) return false
  const { parentElement } = element
  if (parentElement && getComputedStyle(parentElement).cursor === 'pointer') return false
  clickable.add(element)
  return true
}

export function usableAround(element: Element | null): Element | undefined {
  for (let each = element; each; each = each.parentElement ?? hostOf(each)) if (isUsable(each)) return each
  return undefined
}

function hostOf(element: Element): Element | null {
  const root = element.getRootNode()
  return root instanceof ShadowRoot ? root.host : null
}
