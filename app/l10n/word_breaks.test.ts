import assert from 'node:assert/strict'
import { test } from 'node:test'
import { splitIntoWords } from './word_breaks.ts'

test('a line ends with a word, before an opening sign and after a closing one, and never between a number and its unit', () => {
  const cases = [
    ['登录后可开启加密云同步。', '登录后可|开启|加密云|同步。'],
    ['为什么“一正一反”最常见？', '为什么|“一正|一反”|最|常见？'],
    ['此账号已关闭，请稍后重试', '此账号已|关闭，|请稍后重试'],
    ['在浏览器中整理打开的标签页。', '在|浏览器中|整理|打开的|标签页。'],
    ['概率直觉与贝叶斯推断', '概率|直觉与|贝叶斯|推断'],
    ['读了3天', '读了|3天'],
    ['错误代码：CONNECTION_LOST', '错误|代码：|CONNECTION_LOST'],
    ['向 AI 提问（免费）', '向 AI |提问|（免费）'],
    ['Sync your “tabs” now', 'Sync your “tabs” now'],
  ]
  for (const [text = '', pieces] of cases) assert.equal(splitIntoWords(text).join('|'), pieces)
})
