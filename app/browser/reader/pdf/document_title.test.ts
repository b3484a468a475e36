import assert from 'node:assert/strict'
import { test } from 'node:test'
import { documentTitle, pdfShareFileName } from './document_title.ts'

const url = 'https://papers.test/2024/annual%20report.v2.pdf'
const titles: [title: string, request: Partial<Parameters<typeof documentTitle>[0]>][] = [
  ['Annual Report', { contentDisposition: "attachment; filename*=UTF-8''Annual%20Report.pdf" }],
  ['报告', { contentDisposition: `inline; size=1; FILENAME="报告.pdf"; filename*=UTF-8''x.pdf` }],
  ['Suggested', { contentDisposition: 'attachment', suggestedFilename: ' Suggested.PDF' }],
  ['annual report.v2', { contentDisposition: 'attachment; filename=""' }],
  ['2301.12345', { url: 'https://papers.test/pdf/2301.12345' }],
  ['papers.test', { url: 'https://papers.test/' }],
  ['100%', { url: 'https://papers.test/100%' }],
]
test('a document is called by its server, else by its page, else by its address', () => {
  for (const [title, request] of titles)
    assert.equal(documentTitle({ contentLength: -1, url, ...request } as never), title)
})

test('a shared document has a name that every disk takes, with one ending', () => {
  const names = {
    ' a/b:\n c ': 'a_b_ c.pdf',
    'Report.PDF': 'Report.PDF',
    '  ': 'document.pdf',
    pdf: 'pdf.pdf',
  }
  for (const [title, name] of Object.entries(names)) assert.equal(pdfShareFileName(title), name)
})
