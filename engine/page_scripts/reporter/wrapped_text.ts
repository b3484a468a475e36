/** Such an editor shows a text in wrappings of its own, and takes no colour, size or width out of them. */
export const wrapsText = '[id^=w-e-textarea]'

/** As it would stand in what the editor saves. */
export function writeAsSaved(copy: Element): void {
  for (const space of copy.querySelectorAll('[data-slate-spacer], p:has(img) [data-slate-zero-width]'))
    space.remove()
  for (const picture of copy.querySelectorAll('img')) {
    const frame = picture.closest('[id^=w-e-image-container]')
    if (!frame) continue
    picture.setAttribute('style', frame.getAttribute('style') ?? '')
    frame.replaceWith(picture)
  }
  for (const table of copy.querySelectorAll('table')) {
    const cells = table.rows[0]?.cells ?? []
    for (const [index, column] of [...table.querySelectorAll('col')].entries())
      cells[index]?.setAttribute('width', column.getAttribute('width') ?? 'auto')
  }
  const wrappings = 'span:not([style], [contenteditable]), [data-slate-void], .table-container'
  for (const wrapping of copy.querySelectorAll(wrappings)) wrapping.replaceWith(...wrapping.childNodes)
}
