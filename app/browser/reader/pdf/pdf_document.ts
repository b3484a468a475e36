import { type Atom, atom } from 'jotai'
import { localDocuments } from '../../../../protocol/host_channels.ts'
import { pageViewCommands } from '../../../../protocol/page_views.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { store } from '../../../platform/store.ts'
import type { PageFile } from '../../../webview/page_files.ts'
import type { FieldInHand } from './field_keys.ts'
import type { PdfEntry } from './pdf_entries.ts'
import type { PdfFailure } from './pdf_failure.ts'
import type { PdfQuery } from './pdf_search.ts'
import type { PdfView } from './pdf_view.ts'

/** How much of a document is there. */
type PdfContent =
  /** Its server has not answered yet. */
  | { readonly state: 'asked' }
  /** `fraction`: from 0 to 1; none when nobody knows how large it is. */
  | { readonly state: 'coming'; readonly fraction?: number | undefined }
  | { readonly state: 'ready'; readonly file: string }
  | { readonly state: 'failed'; readonly failure: PdfFailure }

/** Where somebody reads. */
export interface PdfPlace {
  /** From zero. */
  readonly page: number
  /** How far its top is scrolled away, as a part of its height. */
  readonly offset: number
  /** How far its left side is, as a part of its width. */
  readonly across?: number
  /** 1 fits the page to the width. */
  readonly zoom: number
  /** By how many degrees the pages are turned clockwise. */
  readonly turn?: number
}

const pdfMark = [0x25, 0x50, 0x44, 0x46, 0x2d]

export async function beginsAsPdf(file: PageFile): Promise<boolean> {
  const beginning = await file.readBeginning(pdfMark.length)
  return pdfMark.every((byte, index) => beginning[index] === byte)
}

/** A document that a tab shows or has shown. Its file lies on the disk until the tab lets it go. */
export class PdfDocument {
  readonly contentProvider: Atom<PdfContent>
  /** What was last seen of it, for when it isn't open. */
  picture: HTMLCanvasElement | undefined
  /** None until it has been open. */
  pageCount: number | undefined
  /** What the person searches in it. */
  query: PdfQuery | undefined
  /** Where somebody was writing when it was last open. */
  field: FieldInHand | undefined
  /** Somebody came back to it before it was open again. */
  isKeyboardDue = false
  /** As the person has entered it. */
  password: string | undefined
  /** Nobody who has left waits for it. What came as the answer to a form comes all the same: it is there only once. */
  readonly isRepeatable: boolean
  readonly #content = atom<PdfContent>({ state: 'asked' })
  readonly #view = atom<PdfView>()
  /** None while it isn't open on the screen. */
  readonly viewProvider: Atom<PdfView | undefined> = this.#view
  #place: PdfPlace = { page: 0, offset: 0, zoom: 1 }
  #entries: readonly PdfEntry[] = []
  #savedEntries: readonly PdfEntry[] = []
  #file: string | undefined
  #isOver = false

  constructor({ isRepeatable }: { readonly isRepeatable: boolean }) {
    this.isRepeatable = isRepeatable
    this.contentProvider = this.#content
  }

  get content(): PdfContent {
    return store.get(this.#content)
  }

  get view(): PdfView | undefined {
    return store.get(this.#view)
  }

  set view(view: PdfView | undefined) {
    if (view) this.pageCount = view.pageCount
    store.set(this.#view, view)
  }

  get place(): PdfPlace {
    return this.view?.place ?? this.#place
  }

  set place(place: PdfPlace) {
    this.#place = place
  }

  /** What the person has entered in its fields. */
  get entries(): readonly PdfEntry[] {
    return this.view?.entries.all ?? this.#entries
  }

  /** Nobody has them but this tab. */
  get hasUnsavedEntries(): boolean {
    return this.entries.length > 0 && this.entries !== this.#savedEntries
  }

  noteSaved(entries: readonly PdfEntry[]): void {
    this.#savedEntries = entries
  }

  /** It takes the place of the other one, and goes on as that was left. */
  goOnFrom({ place, entries }: Pick<PdfDocument, 'place' | 'entries'>): void {
    this.#place = place
    this.#entries = entries
  }

  get isComing(): boolean {
    return this.content.state === 'asked' || this.content.state === 'coming'
  }

  /** Resolves when it is there, or never will be. */
  async receive(file: PageFile): Promise<void> {
    store.set(this.#content, { state: 'coming' })
    const kept = await file.keep()
    this.#file = kept?.file
    if (this.#isOver) return this.#drop()
    if (!kept) return this.fail('brokenOff')
    const { totalBytes } = kept
    kept.onProgress = (receivedBytes) => {
      if (this.#isOver || totalBytes <= 0) return
      store.set(this.#content, { state: 'coming', fraction: Math.min(receivedBytes / totalBytes, 1) })
    }
    const isWhole = await kept.isWhole
    if (this.#isOver) return
    if (!isWhole) this.fail('brokenOff')
    else if (!(await beginsAsPdf(file))) this.fail('noPdf')
    else if (!this.#isOver) store.set(this.#content, { state: 'ready', file: kept.file })
  }

  /** It lies on this computer and stays there. */
  async find(url: string): Promise<void> {
    const found = await callHost(localDocuments.find, url).catch(() => undefined)
    if (!found) this.fail('missing')
    else if (!found.isPdf) this.fail('noPdf')
    else if (!this.#isOver) store.set(this.#content, { state: 'ready', file: found.path })
  }

  fail(failure: PdfFailure): void {
    if (this.#isOver) return
    this.end()
    store.set(this.#content, { state: 'failed', failure })
  }

  /** The tab lets it go. */
  end(): void {
    this.#isOver = true
    this.#drop()
  }

  #drop(): void {
    if (this.#file !== undefined) void callHost(pageViewCommands.dropFile, this.#file)
    this.#file = undefined
  }
}
