import { hasLetters } from './language.ts'
import { originalOf } from './texts.ts'

/** Words that a page shows from an attribute: in an empty field, on a button, in a list. */
export class Label {
  readonly parentElement: Element
  readonly attribute: string

  constructor(element: Element, attribute: string) {
    this.parentElement = element
    this.attribute = attribute
  }

  get isConnected(): boolean {
    return this.parentElement.isConnected
  }

  get data(): string {
    return this.parentElement.getAttribute(this.attribute) ?? ''
  }

  set data(text: string) {
    this.parentElement.setAttribute(this.attribute, text)
  }
}

/** What an option says may be what its form sends, and what scripts of the page look for. Its label is only shown. */
class OptionLabel extends Label {
  /** The option's own words, where it had no label. */
  #covered: string | undefined

  get #option(): HTMLOptionElement {
    return this.parentElement as HTMLOptionElement
  }

  override get data(): string {
    // The page may have put others there since.
    if (this.#covered !== undefined && this.#covered !== this.#option.text) this.#uncover()
    return this.#option.label
  }

  override set data(text: string) {
    if (!this.#option.hasAttribute('label')) this.#covered = this.#option.text
    if (text === this.#covered) this.#uncover()
    else super.data = text
  }

  #uncover(): void {
    this.#covered = undefined
    this.#option.removeAttribute('label')
  }
}

/** What a button says may be sent with its form, too. */
class ButtonLabel extends Label {
  #lent: { readonly original: string; readonly ours: string } | undefined

  override get data(): string {
    const text = super.data
    return text === this.#lent?.original ? this.#lent.ours : text
  }

  override set data(text: string) {
    this.#lent = undefined
    super.data = text
  }

  /** The page has its own words back until the next frame is drawn. */
  lend(): void {
    const lent = { original: originalOf(this), ours: this.data }
    if (this.#lent || lent.original === lent.ours) return
    super.data = lent.original
    this.#lent = lent
    requestAnimationFrame(() => {
      if (this.#lent !== lent) return
      this.#lent = undefined
      // The button may say something else now.
      if (super.data === lent.original) super.data = lent.ours
    })
  }
}

const kinds = [
  { selector: ':is(input, textarea)[placeholder]', attribute: 'placeholder', Kind: Label },
  {
    selector: 'input:is([type=submit], [type=button], [type=reset])[value]',
    attribute: 'value',
    Kind: ButtonLabel,
  },
  { selector: 'optgroup[label]', attribute: 'label', Kind: Label },
  { selector: 'option', attribute: 'label', Kind: OptionLabel },
  { selector: '[title]:not(iframe)', attribute: 'title', Kind: Label },
] as const
const labelled = kinds.map(({ selector }) => selector).join()

export const labelAttributes = [...new Set(kinds.map(({ attribute }) => attribute))]

const known = new WeakMap<Element, Map<string, Label>>()

export function labelsOf(element: Element): Label[] {
  if (!element.matches(labelled) || element.closest('[translate=no], .notranslate')) return []
  const labels = known.getOrInsertComputed(element, () => new Map())
  return kinds
    .filter(
      ({ selector, attribute }) =>
        element.matches(selector) && (attribute !== 'title' || tellsAlone(element)),
    )
    .map(({ attribute, Kind }) => labels.getOrInsertComputed(attribute, () => new Kind(element, attribute)))
}

export function originalLabelOf(element: Element, attribute: string): string | undefined {
  const label = labelsOf(element).find((each) => each.attribute === attribute)
  return label && originalOf(label)
}

/** What has words says mostly the same in its title once more. Those of buttons can be names of pictures. */
const tellsAlone = (element: Element) =>
  element.matches('button, [role=button]') || !hasLetters(element.textContent)

/** To be called before the page hears of a press, or sends a form. */
export function lendPressedLabel(event: Event): void {
  const button = event instanceof SubmitEvent ? event.submitter : event.composedPath()[0]
  if (!(button instanceof HTMLInputElement)) return
  for (const label of labelsOf(button)) if (label instanceof ButtonLabel) label.lend()
}

/** All below a node, and itself. */
export function findLabelled(root: Node): Element[] {
  if (!(root instanceof Element || root instanceof Document || root instanceof ShadowRoot)) return []
  const found = [...root.querySelectorAll(labelled)]
  return root instanceof Element && root.matches(labelled) ? [root, ...found] : found
}
