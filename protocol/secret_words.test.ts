import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isCardNumber, isSecretName } from './secret_words.ts'

const wrong = (is: (text: string) => boolean, yes: string, no: string) => [
  ...yes.split('|').filter((text) => !is(text)),
  ...no.split('|').filter(is),
]

test('what is for the person alone is known by the name of its field, or by being a card’s number', () => {
  const secret =
    'Password|new_password|PIN|Card information|Credit card\nNumber|MM / YY|CVC|SMS code|Enter the code we sent you|6-digit code|3 digits on the back|Recovery phrase|密码|信用卡|助记词'
  const open =
    'Number|Postcode|Discount code|Business card text|Shipping|Spinning|Passenger|Enter promo code|Tan colour|手机号|邮政编码'
  const cards = '4242 4242 4242 4242|4000-0566-5566-5556|378282246310005|6200000000000005'
  const others = '4242 4242 4242 4241|356938035643809|0301 23456|978-3-16-148410-0|1234567890123456'
  assert.deepEqual([wrong(isSecretName, secret, open), wrong(isCardNumber, cards, others)], [[], []])
})
