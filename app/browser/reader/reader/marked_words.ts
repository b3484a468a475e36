/** With the source of each formula: its letters as drawn don't tell a vector from its length. */
export function markedWords(area: Element): string {
  const selection = getSelection()
  if (!selection?.rangeCount) return ''
  const { startContainer, endContainer } = selection.getRangeAt(0)
  const formulas = [...area.querySelectorAll<HTMLElement>('[data-tex]')].filter(
    (formula) =>
      selection.containsNode(formula, true) &&
      !(formula.contains(startContainer) && formula.contains(endContainer)),
  )
  // Only what stands in the document has lines when it is copied. Nothing is painted in between.
  const restore = formulas.map((formula) => {
    const { tex = '', displayed } = formula.dataset
    const sign = displayed === undefined ? '$' : '$$'
    const drawn = formula.firstElementChild as HTMLElement | null
    const source = new Text(sign + tex + sign)
    if (formula.contains(startContainer)) formula.append(source)
    else formula.prepend(source)
    drawn?.style.setProperty('display', 'none')
    return () => {
      source.remove()
      drawn?.style.removeProperty('display')
    }
  })
  const text = selection.toString()
  for (const undo of restore) undo()
  return text
}
