import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parsePdfViewerUrl, pdfViewerUrl, pdfViewerUrlOf, withoutPdfViewer } from './pdf_address.ts'

test("a document's address survives that of the viewer", () => {
  const source = 'https://example.org/a b.pdf?x=1&y=%20#page=2'
  const address = { kind: 'network', source, title: 'Büro & Co', answer: undefined } as const
  const url = pdfViewerUrl(address)
  assert.match(url, /^vexlan:\/\/pdf-viewer\/network\?source=https%3A.*&title=B%C3%BCro\+%26\+Co$/)
  assert.deepEqual(parsePdfViewerUrl(url), address)
  assert.equal(withoutPdfViewer(url), source)
})

test('of the files on this computer, a tab shows documents', () => {
  const shown = [
    'file:///a/50% My%20Rent.PDF#page=2',
    'file:///a.pdf/b.txt',
    'file:///.pdf',
    'https://a.test/a.pdf',
  ]
  assert.deepEqual(
    shown.map((url) => parsePdfViewerUrl(pdfViewerUrlOf(url) ?? '')),
    [
      {
        kind: 'local',
        source: 'file:///a/50%25%20My%20Rent.PDF#page=2',
        title: '50% My Rent',
        answer: undefined,
      },
      undefined,
      undefined,
      undefined,
    ],
  )
})

const none: [why: string, url: string][] = [
  ['a blank title', 'vexlan://pdf-viewer/network?source=https://a.test/&title=+'],
  ['no source', 'vexlan://pdf-viewer/network?title=A'],
  ['two parts in its path', 'vexlan://pdf-viewer/network/x?source=https://a.test/&title=A'],
  ['a local document of the web', 'vexlan://pdf-viewer/local?source=https://a.test/&title=A'],
  ['a document of the web on the disk', 'vexlan://pdf-viewer/network?source=file:///a.pdf&title=A'],
  ['another page', 'vexlan://home/network?source=https://a.test/&title=A'],
]
for (const [why, url] of none) {
  test(`an address with ${why} names no document`, () => {
    assert.equal(parsePdfViewerUrl(url), undefined)
    assert.equal(withoutPdfViewer(url), url)
  })
}
