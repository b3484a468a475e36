interface Size {
  readonly width: number
  readonly height: number
}

/** How much smaller a page, or a picture of it, is on a card that it fills from the top: what is too much is cut off. */
export function fillFromTop(page: Size, card: Size): number {
  return Math.max(card.width / Math.max(page.width, 1), card.height / Math.max(page.height, 1))
}
