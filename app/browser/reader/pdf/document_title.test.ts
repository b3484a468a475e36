import assert from 'node:assert/strict'
import { test } from 'node:test'
import { documentTitle, pdfShareFileName } from './document_title.ts'
import { meantTitle } from './title_in_document.ts'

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

test('a document says what it is called, but for what its program has left there', () => {
  const titles = {
    ' On\0the\u202b  Criteria\r\n': 'On the Criteria',
    '\u200f\u202bדקדוק עברי': 'דקדוק עברי',
    'Résumé of ASP.NET, 2nd ed.': 'Résumé of ASP.NET, 2nd ed.',
    PostgreSQL: 'PostgreSQL',
    概率论: '概率论',
    // UTF-8, read with the format's own table.
    'CafÃ© â•ﬁ Menu': 'Café – Menu',
  }
  for (const [stored, title] of Object.entries(titles)) assert.equal(meantTitle(stored), title)
  const left = `untitled|Slide 1|PowerPoint 演示文稿|Microsoft Word - thesis_final.doc|notes.docx - Google Docs|t.dvi
    |PII: S0370-2693(01)00123-4|doi:10.1016/j.tcs.2003.05.002|C:\\Users\\me\\paper.tmp|file:///tmp/0001.ht|IJEL|04GreedyII
    |<4D6963726F736F6674>|ÖÐÎÄÕªÒª|?????? ????|()|`
  for (const stored of left.split('|')) assert.equal(meantTitle(stored), undefined, stored)
})
