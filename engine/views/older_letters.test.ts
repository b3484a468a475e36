import assert from 'node:assert/strict'
import { test } from 'node:test'
import { encodeText } from './older_letters.ts'

test('a page in older letters is written in them again, and what they lack by its number', () => {
  const pages = {
    GBK: '谢谢，第 9 号€',
    Big5: '訂單',
    'EUC-KR': '주문',
    Shift_JIS: 'ご注文ｱ',
    'windows-1252': 'Grüße €',
    'UTF-8': '谢',
  }
  for (const [charset, text] of Object.entries(pages))
    assert.equal(new TextDecoder(charset, { fatal: true }).decode(encodeText(text, charset)), text)
  assert.equal(encodeText('é 谢', 'windows-1252').toString('latin1'), 'é &#35874;')
})
