import { findMatches } from './find_in_page/find_matches.ts'
import { world } from './world.ts'

/** Put into a frame only when somebody looks for something in its page. */
const names = { all: 'vexlan-find', active: 'vexlan-find-active' }
const style = new CSSStyleSheet()
style.replaceSync(`
  ::highlight(${names.all}) { background-color: #ffe28a; color: #000 }
  ::highlight(${names.active}) { background-color: #ff9632; color: #000 }
`)

let matches: StaticRange[] = []

world.answer('findAll', (searched) => {
  clear()
  matches = findMatches(searched as string)
  if (matches.length === 0) return { count: 0, first: 0 }
  // Styles end at the border of a component.
  for (const root of new Set(matches.map(({ startContainer }) => startContainer.getRootNode())))
    if (root instanceof Document || root instanceof ShadowRoot) root.adoptedStyleSheets.push(style)
  CSS.highlights.set(names.all, new Highlight(...matches))
  // Reading goes on from where the person is.
  const first = matches.findIndex((match) => rectangleOf(match).bottom >= 0)
  return { count: matches.length, first: Math.max(first, 0) }
})

world.answer('showMatch', (index) => {
  const match = matches[index as number]
  CSS.highlights.delete(names.active)
  if (!match) return
  const highlight = new Highlight(match)
  highlight.priority = 1
  CSS.highlights.set(names.active, highlight)
  const element = match.startContainer.parentElement
  element?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  const { top, bottom } = rectangleOf(match)
  if (top < 0 || bottom > innerHeight) scrollBy({ top: (top + bottom - innerHeight) / 2 })
})

world.answer('clearMatches', clear)

function clear(): void {
  for (const name of Object.values(names)) CSS.highlights.delete(name)
  for (const root of new Set(matches.map(({ startContainer }) => startContainer.getRootNode())))
    if (root instanceof Document || root instanceof ShadowRoot)
      root.adoptedStyleSheets = root.adoptedStyleSheets.filter((each) => each !== style)
  matches = []
}

function rectangleOf({ startContainer, startOffset, endContainer, endOffset }: StaticRange): DOMRect {
  const range = new Range()
  range.setStart(startContainer, startOffset)
  range.setEnd(endContainer, endOffset)
  return range.getBoundingClientRect()
}
