import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isIn } from './language.ts'

test('what is in the reader’s language already is told from the rest', () => {
  const english = {
    'The government has presented a new plan for the railways.': true,
    'This café is the one that you have heard of': true,
    'Die Regierung hat einen neuen Plan für die Bahn vorgestellt.': false,
    'Le gouvernement a présenté un nouveau plan pour les trains': false,
    'El gobierno presentó un nuevo plan para los trenes': false,
    'Правительство представило новый план': false,
    'أخبار اليوم': false,
    今日新闻: false,
    '控制流 - if/else、for 等。': false,
    'The sign 猫 is the one for a cat': true,
    Straße: false,
    Startseite: undefined,
    'iPhone 15': undefined,
  }
  const chinese = {
    政府周四公布了新的铁路扩建计划: true,
    '使用 iPhone 15 Pro Max 拍摄的照片和视频': true,
    政府は木曜日に新しい計画を発表した: false,
    '정부가 새로운 계획을 발표했다': false,
    'The government has presented a new plan': false,
    Новости: false,
    首页: undefined,
    'iPhone 15': undefined,
  }
  const german = {
    'The government has presented a new plan for the railways.': false,
    政府周四公布了新的铁路扩建计划: false,
    'Die Regierung hat einen neuen Plan für die Bahn vorgestellt.': undefined,
  }
  const found = (texts: object, language: string) =>
    Object.fromEntries(Object.keys(texts).map((text) => [text, isIn(text, language)]))
  assert.deepEqual(found(english, 'en'), english)
  assert.deepEqual(found(chinese, 'zh'), chinese)
  assert.deepEqual(found(german, 'de'), german)
})
