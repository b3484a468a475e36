const layersBelow = new Set<HTMLElement>()
let areCovered = false

/**
 * For what is no child of the host and yet lies below every overlay, such as the home of the live pages: it takes
 * neither focus nor pointer while one is open.
 */
export function registerLayerBelow(element: HTMLElement): void {
  layersBelow.add(element)
  element.inert = areCovered
}

export function coverLayersBelow(isCovered: boolean): void {
  areCovered = isCovered
  for (const element of layersBelow) element.inert = isCovered
}
