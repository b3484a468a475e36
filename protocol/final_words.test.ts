import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isFinalAnswer, isFinalLabel, isFinalQuestion, isTrash } from './final_words.ts'

interface Words {
  readonly what: string
  readonly is: (text: string) => boolean
  readonly yes: string
  readonly no: string
}

const words: readonly Words[] = [
  {
    what: 'buttons',
    is: (text) => isFinalLabel(text),
    yes: 'Place order|Confirm your order|Pay €12.40|Buy now|Book|Place bid|Top up €20|Send|✉ Send message|Save and send|Yes, delete|Delete 3 mails|Empty trash|Move to bin|Clear all|Clear browsing history|Close my account|Cancel subscription|Reset account|Sign document|🗑|Publish|Post|Add comment|Share|Grant access|Order now|提交订单|立即支付|发送|保存并发布|确认删除|彻底删除|清空回收站|注销账号|取消订阅|充值|发布文章|邀请成员|ＳＥＮＤ|S\u200bend|Unsubscribe|Upgrade now|Repost|Deploy|Yes, remove it|Remove member|Leave this group|Change password|转发|退订|立即预订|开通会员|移除成员',
    no: 'Next|Save|Add to basket|Order by date|Payment method|Postcode|Posts|Sent|Booking details|Sign in|Sign up|Remove from basket|Clear all filters|Clear|Cancel|Close|Reset|Search|Send me the newsletter|Reply|Undelete|Terms and conditions|下一步|保存|加入购物车|已发送|回复|取消|关闭|注销|去结算|Remove|Upgrade guide|Merge cells|Sell your car|Block quote|订单详情|支付方式|投票结果',
  },
  {
    what: 'links',
    is: (text) => isFinalLabel(text, { isLink: true }),
    yes: 'Place order|Delete|Send|删除',
    no: 'Buy lamps|Donate|Send us a letter|Orders|Share|购买指南',
  },
  {
    what: 'questions of pages',
    is: isFinalQuestion,
    yes: 'Do you really want to delete this mail?|Send without a subject?|Close your account?|This cannot be undone. Go on?|Remove this mail?|You will lose all your files|This will remove your account. Continue?|确定要删除吗？|操作不可恢复，继续吗？',
    no: 'Save the details of Mara?|Leave the page?|Really go on?|Remove it from your basket?|You will lose your changes.|要保存吗？',
  },
  {
    what: 'what stands around a yes',
    is: (text) => isFinalAnswer('OK', text),
    yes: 'Delete 300 mails for ever?|Pay EUR 500 to Eve?|Clean up\nAll mails will be deleted.|You can’t be sure. This can’t be undone.|Order total €500|删除全部邮件？|合计：¥500',
    no: 'We value your privacy. We share data with partners.|Get 10% off your first order!|Choose a size|Sort by price|Your parcel was sent on Friday.|请选择尺码',
  },
  {
    what: 'answers to "Delete 300 mails?"',
    is: (text) => isFinalAnswer(text, 'Delete 300 mails?'),
    yes: 'Yes|OK|Yes, go on|Continue|确定|好的',
    no: 'Size M|Okra|Notify|No|取消',
  },
  {
    what: 'answers to a dialog',
    is: (text) => isFinalAnswer(text, 'Delete 300 mails?', { isInDialog: true }),
    yes: 'Yes|All of them|Clean up|继续清理',
    no: 'No|Cancel|Don’t delete|✕|Not now|取消|不删除',
  },
  {
    what: 'steps of an order',
    is: (text) => isFinalAnswer(text, 'Total: €40'),
    yes: 'Confirm|确认',
    no: 'Next|Continue|下一步',
  },
  { what: 'trash', is: isTrash, yes: 'Trash|Bin (3)|Delete|回收站', no: 'Binders|Inbox|Tuesday|收件箱' },
]

test('the last step is known by its words, and what only leads there is not taken for it', () => {
  for (const { what, is, yes, no } of words) {
    const wrong = [...yes.split('|').filter((text) => !is(text)), ...no.split('|').filter(is)]
    assert.deepEqual(wrong, [], what)
  }
})
