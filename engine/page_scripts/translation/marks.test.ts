import assert from 'node:assert/strict'
import { test } from 'node:test'
import { markedText, readMarked } from './marks.ts'

const loose = (text: string) => ({ text, isLoose: true })
const marked = (text: string) => ({ text, isLoose: false })
const sentence = [loose('The '), marked('quick fox'), loose(' jumps '), marked('over'), loose('.')]

test('each piece of a sentence gets its own words back, whatever comes between', () => {
  assert.equal(markedText(sentence), 'The <m1>quick fox</m1> jumps <m2>over</m2>.')
  const answers = {
    'Der <m1>Fuchs</m1> springt <m2>hinüber</m2>!': ['Der ', 'Fuchs', ' springt ', 'hinüber', '!'],
    '<m1>狐狸</m1><m2>跳过</m2>': ['', '狐狸', '', '跳过', ''],
    '<m1>a <b>b</b></m1> <script> <m2>c</m2>': ['', 'a <b>b</b>', ' <script> ', 'c', ''],
  }
  for (const [answer, texts] of Object.entries(answers)) assert.deepEqual(readMarked(answer, sentence), texts)
  const links = [{ ...marked('Home'), hasSpaceAfter: true }, marked('News')]
  assert.equal(markedText(links), '<m1>Home</m1> <m2>News</m2>')
  assert.deepEqual(readMarked('<m1>Start</m1> und <m2>Neues</m2>', links), ['Start und ', 'Neues'])
})

test('marks that are missing, doubled, nested or in another order are noticed', () => {
  for (const answer of [
    'Der Fuchs',
    '<m1>a</m1>',
    '<m2>a</m2><m1>b</m1>',
    '<m1>a<m2>b</m2></m1>',
    '<m1>a</m1><m2>b',
    '<m1>a</m2><m2>b</m1>',
    '<m1>a</m1><m2>b</m2><m3>c</m3>',
    '<m1>a</m1><m1>a</m1><m2>b</m2>',
  ])
    assert.equal(readMarked(answer, sentence), undefined, answer)
})
