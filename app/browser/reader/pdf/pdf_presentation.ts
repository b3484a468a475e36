import { parsePdfViewerUrl } from '../../../../protocol/pdf_address.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { StateError } from '../../../platform/state_error.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { displayText, shownUrl, surfaceUrl } from '../../tabs/tab_state.ts'
import type { PageArticle } from '../page_article.ts'
import { type TabPresentation, tabPresentations } from '../presentation/presentation.ts'
import { pdfShareFileName } from './document_title.ts'
import { markEntries } from './mark_entries.ts'
import { findPdfFile } from './open_pdf_file.ts'
import type { PageTexts } from './page_texts.ts'
import type { PdfDocument } from './pdf_document.ts'
import type { PdfView } from './pdf_view.ts'
import { printPdf } from './print_pdf.ts'
import { joinedPages, textToRead } from './running_heads.ts'
import { sharePdf } from './share_pdf.ts'
import { pdfOf } from './tab_documents.ts'

tabPresentations.add('pdfViewer', (get, state) => {
  const { id } = state.tab
  const address = surfaceUrl(state)
  const document = pdfOf(get, id, address)
  const content = document && get(document.contentProvider)
  const view = document && get(document.viewProvider)
  const known = { url: shownUrl(state), title: displayText(state) }
  const fileTitle = parsePdfViewerUrl(address)?.title ?? known.title
  const isPrivate = findTab(id)?.isPrivate ?? false
  return {
    // Until it is here. Nobody else could open what lies on this computer.
    ...(/^https?:/i.test(known.url) && { share: known }),
    ...(document &&
      content?.state === 'ready' &&
      ofFile(document, content.file, { ...known, fileTitle, isPrivate })),
    ...(document && {
      focus: () => {
        document.isKeyboardDue = true
      },
    }),
    ...(view && operations(view, { id, address, known })),
  }
})

interface KnownPdf {
  readonly url: string
  readonly title: string
  readonly fileTitle: string
  readonly isPrivate: boolean
}

/** Also with what the person has entered in it. */
function ofFile(
  document: PdfDocument,
  file: string,
  { url, fileTitle: title, isPrivate }: KnownPdf,
): TabPresentation {
  const filled = () => ({ file, title, password: document.password, entries: document.entries })
  return {
    findFile: async () => {
      const found = await findPdfFile(file)
      return found && { path: found.path, name: pdfShareFileName(title) }
    },
    share: {
      async save() {
        const shared = filled()
        if (await sharePdf({ ...shared, url, isPrivate })) document.noteSaved(shared.entries)
      },
    },
    ...(document.view && { print: () => void printPdf(filled()) }),
  }
}

interface ShownPdf {
  readonly id: string
  readonly address: string
  readonly known: { readonly url: string; readonly title: string }
}

function operations(view: PdfView, { id, address, known }: ShownPdf): TabPresentation {
  const { search } = view
  return {
    focus: () => view.focus(),
    zoom: {
      percent: () => Math.round(view.zoom * 100),
      change: async (to) => view.changeZoom(to),
    },
    find: {
      key: `pdf-${id} ${address}`,
      prepare: () => search.prepare(),
      selectedWords: () => search.selectedWords(),
      search: (query, start) => search.search(query, start),
      step: (forward) => search.step(forward),
      clear: () => search.clear(),
      finish: () => search.finish(),
    },
    extractText: () => readAsArticle(view.texts, known),
    menuAt: (press) => markEntries(view, press),
  }
}

/** All pages that have text, each under its number. */
export async function readAsArticle(
  texts: Pick<PageTexts, 'count' | 'read'>,
  known: { readonly url: string; readonly title: string },
): Promise<PageArticle> {
  const pages = await Promise.all(Array.from({ length: texts.count }, (_, page) => texts.read(page)))
  const written = textToRead(pages)
    .map((text, page) => ({ number: page + 1, text: text.trim() }))
    .filter(({ text }) => text !== '')
  if (written.length === 0)
    throw new StateError(currentTranslations().browser.workspace.articleExtraction.notReadable)
  return {
    ...known,
    plainText: joinedPages(written.map(({ text }) => text)),
    renderedContent: written.map(({ number, text }) => `## ${number}\n\n${text}`).join('\n\n'),
    contentHtml: '',
    excerpt: '',
    siteName: '',
    byline: '',
    lang: '',
    published: '',
  }
}
