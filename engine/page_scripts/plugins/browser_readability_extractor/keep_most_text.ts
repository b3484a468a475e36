const advertising = /\bads?\b|advert|banner|sponsor/i

/** What finds the article leaves out all that is called so, even if it holds most of the text. */
export function keepMostText(page: Document): void {
  // Such as "sidebar-visible", on the page as a whole.
  for (const name of ['class', 'id']) page.documentElement.removeAttribute(name)
  const lengthIn = (elements: Iterable<Element>) =>
    [...elements].reduce((sum, { textContent }) => sum + (textContent ?? '').length, 0)
  const paragraphs = [...page.querySelectorAll('p')]
  const half = lengthIn(paragraphs) / 2
  let length = 0
  const middle = paragraphs.find((paragraph) => {
    length += lengthIn([paragraph])
    return length > half
  })
  for (let holder = middle?.parentElement; holder; holder = holder.parentElement) {
    const isNamedSo = advertising.test(`${holder.className} ${holder.id}`)
    if (!isNamedSo || lengthIn(holder.querySelectorAll('p')) <= half) continue
    for (const name of ['class', 'id']) holder.removeAttribute(name)
  }
}
