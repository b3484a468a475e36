import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { PageNote } from './pdf_fields.ts'

type Storage = PDFDocumentProxy['annotationStorage']

/** In the flags of a field: people may also write what its list doesn't offer. */
const takesOwnWords = 1 << 18

/** The fields with something to choose from, which the library leaves unfinished. */
export class ChoiceLists {
  readonly #storage: Storage
  /** What the document has in those that take a person's own words, by their ids. */
  readonly #open = new Map<string, string>()
  readonly #finished = new WeakSet<HTMLSelectElement>()

  constructor(storage: Storage) {
    this.#storage = storage
  }

  learn({ id, combo, fieldFlags = 0, fieldValue }: PageNote): void {
    if (combo && fieldFlags & takesOwnWords) this.#open.set(id, [fieldValue].flat().join())
  }

  /** As soon as the library has made the fields of a page, or has changed their size. */
  finish(page: HTMLElement): void {
    for (const list of page.querySelectorAll<HTMLSelectElement>('select[data-element-id]')) {
      if (this.#finished.has(list)) continue
      this.#finished.add(list)
      const { elementId: id = '' } = list.dataset
      const inDocument = this.#open.get(id)
      const show =
        inDocument === undefined ? (value: string) => Object.assign(list, { value }) : this.#addText(list)
      const showEntered = () => {
        const { value } = this.#storage.getValue(id, {}) as { readonly value?: unknown }
        // The library chooses each that is a part of the entered one, "male" for "female", and the first one for none.
        if (typeof value === 'string') show(value)
      }
      if (inDocument !== undefined) show(inDocument)
      showEntered()
      // By a button of the document.
      list.addEventListener('resetform', showEntered)
    }
  }

  /** Over the list, of which only the arrow is left. Answers what shows a value there. */
  #addText(list: HTMLSelectElement): (value: string) => void {
    const { elementId: id = '' } = list.dataset
    const { name, disabled, required } = list
    const offered = list.querySelectorAll<HTMLOptionElement>('option:not([hidden])')
    const options = Array.from(offered, (option) => ({
      value: option.value,
      label: option.getAttribute('display-value') ?? option.text,
    }))
    const text = Object.assign(document.createElement('input'), { name, disabled, required })
    text.style.cssText = list.style.cssText
    text.style.backgroundColor = ''
    text.dataset.elementId = id
    list.tabIndex = -1
    const show = (value: string) => {
      text.value = options.find((option) => option.value === value)?.label ?? value
      list.selectedIndex = -1
    }
    text.addEventListener('input', () => {
      const value = options.find(({ label }) => label === text.value)?.value ?? text.value
      this.#storage.setValue(id, { value })
    })
    text.addEventListener('keydown', (event) => {
      if (event.key !== 'ArrowDown') return
      event.preventDefault()
      list.focus()
      list.showPicker()
    })
    list.addEventListener('input', () => {
      show(list.value)
      text.focus()
    })
    list.after(text)
    return show
  }
}
