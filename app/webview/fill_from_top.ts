interface Size {
  readonly width: number
  readonly height: number
}

/** How a page, or a picture of it, fills a card: from the top. What is too much below or on both sides is cut off. */
export function fillFromTop(page: Size, card: Size): { readonly scale: number; readonly left: number } {
  const scale = Math.max(card.width / Math.max(page.width, 1), card.height / Math.max(page.height, 1))
  return { scale, left: (card.width - page.width * scale) / 2 }
}
