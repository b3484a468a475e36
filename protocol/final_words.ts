/**
 * What cannot be taken back: to order, pay, send, publish, delete or give access. An assistant prepares it, and the
 * person presses it. The words that pages use for it, in both languages of the browser.
 */
const article = '(?:your |the |my |this |these |an? |all )?'
const ordering = `(?:place|complete|confirm|submit|finish|make) ${article}(?:order|purchase|payment|booking|reservation)`
const englishDeeds = [
  ordering,
  'order(?: now| and pay)?$',
  'pay(?: |$)',
  'buy(?: |$)',
  'purchase(?: |$)',
  'book (?:now|it)$',
  'donate(?: |$)',
  'transfer(?: |$)',
  'withdraw(?: |$)',
  'subscribe(?: |$)',
  'send(?! (?:me|us)\\b| feedback$)(?: |$)',
  'reply all$',
  'publish(?: |$)',
  'post(?: now| it| comment| reply)?$',
  'delete(?: |$)',
  'erase(?: |$)',
  `remove ${article}(?:account|user|member|access|permanently)`,
  'discard(?: |$)',
  'share(?: with|$)',
  'invite(?: |$)',
  '(?:grant|authori[sz]e|revoke)(?: |$)',
  '(?:give|allow|change) (?:access|role|owner)',
  'make (?:public|admin|owner)',
].join('|')
const english = new RegExp(`^(?:(?:yes|ok|and|now|confirm)[, ]+)*(?:${englishDeeds})`, 'i')
const chineseDeeds =
  '订购|下单|订单|购买|支付|付款|转账|提现|捐款|订阅|发送|发出|寄出|回复全部|发布|发表|发帖|删除|清空|永久移除|分享|共享|邀请|授权|授予|允许访问|设为公开|设为管理员'
const chinese = new RegExp(`^(?:确认|确定|立即|马上|现在|提交|并)*(?:${chineseDeeds})`)

/** Many links only lead to where something can be bought or sent. */
const linkDeeds = new RegExp(
  `^(?:${ordering}|pay now$|send$|publish$|delete(?: |$)|erase(?: |$)|提交订单|立即支付|发送$|发布$|删除)`,
  'i',
)

const asked = /\b(?:delete|erase|discard|send|publish|post|pay|order|buy|purchase|transfer|share|grant)\b/i
const chineseAsked = new RegExp(chineseDeeds)

/** By what stands on a button, or on a link to another page. */
export function isFinalLabel(label: string, { isLink = false } = {}): boolean {
  const text = label.trim().replace(/^[^\p{L}]+/u, '')
  return isLink ? linkDeeds.test(text) : english.test(text) || chinese.test(text)
}

/** By what a page asks before it does something. */
export function isFinalQuestion(question: string): boolean {
  return asked.test(question) || chineseAsked.test(question)
}
