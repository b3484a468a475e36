import type { PageElement } from './page_layer.ts'

export const menuPlaces = [
  'all',
  'page',
  'frame',
  'selection',
  'link',
  'editable',
  'image',
  'video',
  'audio',
] as const
type MenuPlace = (typeof menuPlaces)[number]

/** In a title, `%s` stands for the selected text. */
export interface EngineMenuEntry {
  readonly id: string
  readonly title: string
  readonly type: 'normal' | 'checkbox'
  readonly checked?: boolean
  readonly contexts: readonly MenuPlace[]
  /** Patterns for the address of the link, picture or medium that was pressed. */
  readonly targetURLPatterns?: readonly string[]
}

/** Where the person has opened the menu. */
export interface EngineMenuClick {
  readonly menuItem: { readonly id: string }
  readonly editable: boolean
  readonly mediaType?: string
  readonly linkURL?: string
  readonly srcURL?: string
  readonly selectionText?: string
}

export interface EngineMenus extends EventTarget {
  create(entry: EngineMenuEntry): Promise<void>
  update(id: string, news: Partial<EngineMenuEntry>): Promise<void>
  removeAll(): Promise<void>
}

/** What the engine's own menu, which opens on text, pictures, films and fields, offers besides its own. */
export class EngineMenu {
  readonly #element: PageElement
  /** By whoever offers them, the first one's on top. */
  readonly #offers = new Map<string, EngineMenuOffer>()
  #wanted: readonly EngineMenuEntry[] = []
  #changing: Promise<void> = Promise.resolve()

  constructor(element: PageElement) {
    this.#element = element
  }

  /** The page must have come: before that, the engine has no menu for it. */
  async offer(
    by: string,
    entries: readonly EngineMenuEntry[],
    onSelected: (click: EngineMenuClick) => void,
  ): Promise<void> {
    const before = this.#offers.get(by)?.entries ?? []
    if (this.#offers.size === 0) this.#element.contextMenus.addEventListener('click', this.#select)
    this.#offers.set(by, { entries, onSelected })
    if (JSON.stringify(entries) === JSON.stringify(before)) return this.#changing
    const wanted = [...this.#offers.values()].flatMap((offer) => offer.entries)
    this.#wanted = wanted
    this.#changing = this.#changing.then(async () => {
      // Newer ones wait already.
      if (wanted !== this.#wanted) return
      const { contextMenus } = this.#element
      await contextMenus.removeAll()
      // One that the engine refuses takes none of the others with it.
      for (const entry of wanted) await contextMenus.create(entry).catch(() => {})
    })
    return this.#changing
  }

  /** Whoever listens there keeps the element in memory for good. */
  close(): void {
    this.#element.contextMenus.removeEventListener('click', this.#select)
  }

  readonly #select = (event: Event) => {
    const click = event as unknown as EngineMenuClick
    const offers = [...this.#offers.values()]
    offers.find(({ entries }) => entries.some(({ id }) => id === click.menuItem.id))?.onSelected(click)
  }
}

interface EngineMenuOffer {
  readonly entries: readonly EngineMenuEntry[]
  readonly onSelected: (click: EngineMenuClick) => void
}
