import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chooseDownloadFileName, cleanFileName, nameByAnswer, numberedName } from './download_name.ts'
import type { DownloadStartRequest } from './web_view/web_view.ts'

const request = { contentLength: -1, url: 'https://site.test/' }

test('a file is called as its server says, else as its page, else as its address', () => {
  const named: readonly (readonly [DownloadStartRequest, string, language?: string])[] = [
    [{ ...request, contentDisposition: "attachment; filename*=UTF-8''%E6%8A%A5%E5%91%8A.pdf" }, '报告.pdf'],
    [{ ...request, contentDisposition: "attachment; FILENAME*=iso-8859-1'en'caf%E9.txt" }, 'café.txt'],
    [{ ...request, contentDisposition: "attachment; filename*=UTF-8''%E6%8; filename=b.txt" }, 'b.txt'],
    [{ ...request, contentDisposition: "attachment; filename*=utf-8'en'a'b.txt" }, 'download'],
    [{ ...request, contentDisposition: 'attachment; filename=..\\..\\evil.exe' }, 'evil.exe'],
    [{ ...request, contentDisposition: 'attachment; filename="..\\..\\evil.exe"' }, 'evil.exe'],
    [{ ...request, contentDisposition: 'attachment; filename="say \\"hi\\".txt"; size=1' }, 'say _hi_.txt'],
    [
      {
        ...request,
        contentDisposition: 'attachment; filename="=?UTF-8?B?5oql5ZGK?= =?utf-8?q?_=E4=B8=80.pdf?="',
      },
      '报告 一.pdf',
    ],
    [{ ...request, contentDisposition: 'attachment; filename="=?GBK?B?1tA=?=.pdf"' }, '中.pdf'],
    [{ ...request, contentDisposition: 'attachment; filename=%E6%8A%A5%E5%91%8A.pdf' }, '报告.pdf'],
    [{ ...request, contentDisposition: 'attachment; filename="100%.pdf"' }, '100%.pdf'],
    [{ ...request, contentDisposition: 'attachment; filename=%B9%D8%D3%DA.doc' }, '关于.doc', 'zh-CN'],
    [{ ...request, contentDisposition: 'attachment; filename=caf%E9.doc' }, 'café.doc', 'zh-CN'],
    [{ ...request, url: 'https://site.test/%B9%D8%D3%DA%2E%2E%2Fa%8B%44.doc' }, 'a婦.doc', 'zh-CN'],
    [{ ...request, url: 'https://site.test/%B9%D8.doc', textEncodingName: 'GBK' }, '关.doc', 'de-DE'],
    [{ ...request, url: 'https://site.test/M%FCller%80.pdf' }, 'Müller€.pdf', 'de-DE'],
    [{ ...request, contentDisposition: 'inline; filename=report.pdf; size=10' }, 'report.pdf'],
    [
      { ...request, contentDisposition: 'attachment; filename="a; b.txt"', suggestedFilename: 'c' },
      'a; b.txt',
    ],
    [{ ...request, url: 'https://site.test/a/setup.exe', suggestedFilename: 'file.bin' }, 'setup.exe'],
    [{ ...request, suggestedFilename: 'file.bin', mimeType: 'application/octet-stream' }, 'file'],
    [{ ...request, suggestedFilename: 'file.bin', mimeType: 'image/png' }, 'file.bin'],
    [{ ...request, url: 'https://site.test/..%2F..%2Fx' }, 'x'],
    [{ ...request, url: 'https://site.test/100%' }, '100%'],
    [{ ...request, url: 'data:text/plain,a/b', mimeType: 'text/plain' }, 'download'],
  ]
  for (const [given, name, language = 'en-US'] of named)
    assert.equal(chooseDownloadFileName(given, language), name)
})

test('no name leads out of its folder, hides what it is, or is too long to be stored', () => {
  const names: Readonly<Record<string, string>> = {
    '../../.bashrc': 'bashrc',
    '..': 'download',
    ' . ': 'download',
    'CON.txt': '_CON.txt',
    'console.txt': 'console.txt',
    'a\u0000b\nc.txt': 'abc.txt',
    'invoice_\u202Efdp.exe': 'invoice_fdp.exe',
    'name. . ': 'name',
    'a:b|c?.txt': 'a_b_c_.txt',
    'Deed 413/2027 Mills.pdf': 'Deed 413_2027 Mills.pdf',
    'C:\\Deeds\\Mills.pdf': 'Mills.pdf',
    '/srv/deeds/Mills.pdf': 'Mills.pdf',
  }
  assert.deepEqual(Object.fromEntries(Object.keys(names).map((name) => [name, cleanFileName(name)])), names)
  const long = cleanFileName(`${'报'.repeat(300)}.tar.gz`)
  assert.match(long, /^报+\.tar\.gz$/)
  for (const name of [long, numberedName(long, 12), cleanFileName('👩‍👩‍👧‍👦'.repeat(99))]) {
    const { length } = new TextEncoder().encode(name)
    assert.ok(length > 225 && length <= 255, `${length} bytes`)
  }
  assert.equal(numberedName('paper.tar.gz', 2), 'paper (2).tar.gz')
})

test('a file that was asked for by its address gets the ending of what it is', () => {
  const cases: readonly (readonly [string, Partial<DownloadStartRequest>, string])[] = [
    ['download', { mimeType: 'image/jpeg' }, 'download.jpg'],
    ['photo.php', { mimeType: 'image/png; charset=binary' }, 'photo.png'],
    ['Plan 2.1', { mimeType: 'image/png' }, 'Plan 2.1.png'],
    ['sunset.JPG', { mimeType: 'image/webp' }, 'sunset.JPG'],
    ['481516', { mimeType: 'application/x-unknown' }, '481516'],
    ['481516', { mimeType: 'image/png', contentDisposition: 'inline; filename="März.png"' }, 'März.png'],
  ]
  for (const [name, answer, expected] of cases)
    assert.equal(nameByAnswer(name, { ...request, ...answer }), expected)
})
