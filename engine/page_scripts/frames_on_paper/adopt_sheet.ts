/** For what lies beside the element, also inside a component. */
export function adoptSheet(element: Element, sheet: CSSStyleSheet): void {
  const { adoptedStyleSheets } = element.getRootNode() as Document | ShadowRoot
  if (!adoptedStyleSheets.includes(sheet)) adoptedStyleSheets.push(sheet)
}
