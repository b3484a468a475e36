import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isFinalLabel, isFinalQuestion } from './final_words.ts'

test('the last step is known by its words, and what only leads there is not taken for it', () => {
  const buttons = {
    final:
      'Place order|Confirm your order|Pay €12.40|Buy now|Send|✉ Send message|Yes, delete|Delete 3 mails|Publish|Post|Share|Grant access|Order now|提交订单|立即支付|发送|确认删除|发布文章|邀请成员',
    free: 'Next|Save|Add to basket|Order by date|Payment method|Postcode|Posts|Sent|Remove from basket|Search|Send me the newsletter|Reply|Undelete|下一步|保存|加入购物车|已发送|回复',
  }
  const links = {
    final: 'Place order|Delete|Send|删除',
    free: 'Buy lamps|Donate|Send us a letter|Orders|Share|购买指南',
  }
  const questions = {
    final: 'Do you really want to delete this mail?|Send without a subject?|确定要删除吗？',
    free: 'Save the details of Mara?|Leave the page?|要保存吗？',
  }
  const wrong = (all: { final: string; free: string }, isFinal: (text: string) => boolean) => [
    ...all.final.split('|').filter((text) => !isFinal(text)),
    ...all.free.split('|').filter(isFinal),
  ]
  assert.deepEqual(
    [
      wrong(buttons, (text) => isFinalLabel(text)),
      wrong(links, (text) => isFinalLabel(text, { isLink: true })),
      wrong(questions, isFinalQuestion),
    ],
    [[], [], []],
  )
})
