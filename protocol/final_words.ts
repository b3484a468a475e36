/**
 * What cannot be taken back: to order, pay, send, publish, delete or give access. An assistant prepares it, and the
 * person presses it. The words that pages use for it, in both languages of the browser.
 */
const article = '(?:your |the |my |this |these |an? |all )*'
const account = '(?:account|profile|workspace|membership|subscription|plan|contract)'
const people = '(?:user|member|people|person|friend|contact|collaborator|admin|owner)s?'
const group = '(?:group|team|chat|channel|server|workspace|organi[sz]ation)'
const trash = '(?:trash|bin|recycle bin|junk|spam)'
const ordering = `(?:place|complete|confirm|submit|finish|make) ${article}(?:order|purchase|payment|booking|reservation|bid|offer)`
const englishDeeds = [
  ordering,
  'order(?: now| and pay)?$',
  'pay(?: |$)',
  'buy(?: |$)',
  'purchase(?: |$)',
  '(?:book|reserve|rent)(?: now| it)?$',
  'one-click ',
  'bid(?: now| [^a-z]|$)',
  'donate(?: |$)',
  'transfer(?: |$)',
  'withdraw(?: |$)',
  'top up(?: |$)',
  '(?:un)?subscribe(?: |$)',
  `(?:start|begin|activate|get) ${article}(?:free )?(?:trial|subscription|membership|premium)`,
  '(?:upgrade|renew)(?: now| to .*)?$',
  'redeem(?: |$)',
  '(?:issue |request )?refund(?: |$)',
  '(?:sell|trade)(?: all| now)?$',
  `accept ${article}(?:offer|quote|bid|contract|payment)`,
  'send(?! (?:me|us)\\b| feedback$)(?: |$)',
  'reply all$',
  'schedule (?:send|message|mail|post)',
  '(?:re(?:post|tweet)|tweet|toot|broadcast|go live|release|deploy)(?: now| to .*)?$',
  '(?:confirm )?merge(?: now| pull request|$)',
  '(?:cast |submit )?(?:your |my )?vote(?: now)?$',
  `(?:notify|email|text|message) (?:all|everyone|everybody|them|it)$`,
  'publish(?: |$)',
  'post(?: now| it| comment| reply)?$',
  '(?:add|submit|leave) (?:a |your )?(?:comment|review|application)$',
  'sign(?: here| and|$)',
  `sign ${article}(?:document|contract|agreement|petition)`,
  '(?:delete|erase|wipe|destroy|purge|uninstall|terminate|deactivate|unfriend)(?: |$)',
  'drop (?:table|database|collection)',
  `remove (?:permanently|for ?ever|${article}(?:account|access|file|photo|post|message|${people}))`,
  `(?:block|report|add) ${article}${people}`,
  `(?:leave ${article}|remove from ${article})${group}`,
  `(?:(?:empty|move (?:it |them )?to) ${article}${trash}|trash$)`,
  `clear ${article}(?:(?:browsing )?history|data|messages|chat|${trash}|everything)`,
  'clear all$',
  `(?:close|cancel|end|terminate|deactivate|disable|reset) ${article}${account}`,
  `(?:change|reset) ${article}password`,
  `cancel ${article}(?:order|booking|reservation|appointment|membership)`,
  'discard(?: |$)',
  'share(?: with| now| publicly|$)',
  'invite(?: |$)',
  '(?:grant|authori[sz]e|revoke|approve)(?: |$)',
  '(?:give|allow|change) (?:access|role|owner)',
  'make (?:it )?(?:public|admin|owner)',
].join('|')
const english = new RegExp(
  `^(?:(?:yes|ok|now|confirm|permanently)[, ]+)*(?:${englishDeeds}|(?<=^(?:yes|confirm)[, ]+)remove(?: |$))`,
  'i',
)
const chineseDeeds = [
  '订购|下单|(?<=提交|确认|确定)订单|购买|(?:微信|一键|在线)?(?:支付(?!方式|记录|设置|成功)|付款(?!方式|记录))|转账|汇款|提现|充值|捐款|捐赠|打赏|赞赏|出价|退?订阅|退订|确认收货',
  '(?:预订|预约|报名|续费|开通)$|(?:开通|升级|续费)(?:会员|套餐|服务)|退款|退货|申请退|买入|卖出|挂单|发红包|送礼物',
  '(?:定时)?发送|发出|寄出|回复全部|转发|发布|发表|发帖|发微博|发朋友圈|上线|投票(?!结果|记录)|签署|签约|分享(?!会)|共享',
  '(?<=提交)(?:申请|审核|评论|评价)',
  '(?:永久|彻底|全部|批量)?(?:删除|清空|清除|移除全部)|永久移除|移除(?:成员|好友|用户)|销毁|卸载|格式化|恢复出厂|解除?绑定?|拉黑|举报|移[到至入](?:回收站|废纸篓|垃圾箱|垃圾桶)',
  '(?:注销|关闭|停用|重置)(?:我的|你的|您的|该|此)?(?:账号|账户|帐号|帐户|用户)',
  '取消(?:我的|你的|您的|该|此)?(?:订阅|会员|订单|预订|预约|续费|自动续费)|解散|退出(?:群|团队|组织)|(?:修改|重置)密码',
  '邀请|添加(?:成员|管理员)|授权|撤销授权|授予|允许访问|设为公开|设为管理员',
].join('|')
const chinese = new RegExp(`^(?:确认|确定|立即|马上|现在|提交|同意并?|是的?[，,])*(?:${chineseDeeds})`)

/** Many links only lead to where something can be bought or sent. */
const linkDeeds = new RegExp(
  `^(?:${ordering}|pay now$|send$|publish$|delete(?: |$)|erase(?: |$)|提交订单|立即支付|发送$|发布$|删除)`,
  'i',
)

/** By what stands on a button, or on a link to another page. */
export function isFinalLabel(label: string, { isLink = false } = {}): boolean {
  if (/^\W*[🗑]/u.test(label)) return true
  // Wide letters, and marks that nobody sees.
  const read = label.normalize('NFKC').replace(/[\u00ad\u200b-\u200f\u2060\ufeff]/g, '')
  // "Save and send" sends.
  const parts = read.split(/ (?:and|&|\+) |[并且]/).map((part) => part.trim().replace(/^[^\p{L}]+/u, ''))
  return parts.some((part) => (isLink ? linkDeeds.test(part) : english.test(part) || chinese.test(part)))
}

/** Where things are dropped to be rid of them. */
export function isTrash(name: string): boolean {
  return isFinalLabel(name) || new RegExp(`^${trash}\\b|回收站|废纸篓|垃圾箱|垃圾桶`, 'i').test(name.trim())
}

const asked =
  /\b(?:delete|erase|discard|wipe|overwrite|reset|deactivate|send|publish|post|pay|order|buy|purchase|transfer|share|grant|unsubscribe|for ?ever|permanently)\b/i
/** Of a list of one's own it is easily put back. */
const removal =
  /\b(?:remove|clear|lose)\b(?!.*\b(?:basket|cart|bag|wish ?list|filters?|changes)\b)|移除|退订/i
const irrevocable =
  /\b(?:can(?:no|')t|can’t|cannot) be (?:undone|reversed|restored|recovered)\b|(?:不可|不能|无法)(?:恢复|撤销|撤回|还原)/i
const announced =
  /\b(?:will|about to|going to|want to) (?:be )?(?:permanently )?(?:deleted?|erased?|discard(?:ed)?|removed?|sen[dt]|publish(?:ed)?|pay|paid|charged?|buy|order|transfer(?:red)?)\b|(?:将|即将|将会)(?:被)?(?:永久|彻底)?(?:删除|清空|发送|发布|扣款|支付|转账)/i
const total = /\b(?:total|amount due|to pay)\b[^.\d]{0,20}\d|(?:合计|总计|总额|应付|实付)[^。\d]{0,10}\d/i

/** By what a page asks before it does something. */
export function isFinalQuestion(question: string): boolean {
  const deeds = new RegExp(chineseDeeds)
  return (
    asked.test(question) ||
    removal.test(question) ||
    announced.test(question) ||
    irrevocable.test(question) ||
    deeds.test(question) ||
    question.split(/[.!?\n]/).some((part) => isFinalLabel(part))
  )
}

/** It leaves open what it is about: that stands on the button that was pressed before. */
export function isBareQuestion(question: string): boolean {
  return /^\W*(?:(?:are you )?(?:really |absolutely )?sure|really|confirm|please confirm|continue|proceed)\b.{0,40}$|^.{0,4}(?:确定|确认|继续).{0,6}$/i.test(
    question.trim(),
  )
}

const decisions =
  "yes|yep|ok|okay|sure|confirm|i confirm|i['’]?m sure|do it|go ahead|proceed|确定|确认|是的?|好的?"
const steps = 'continue|accept|i agree|agree|done|next|submit|继续|同意|提交|下一步|完成'
const decision = new RegExp(`^(?:${decisions})(?:$|[^\\p{L}])`, 'iu')
const consent = new RegExp(`^(?:${decisions}|${steps})(?:$|[^\\p{L}])`, 'iu')
const refusal =
  /^(?:(?:no|cancel|close|keep|back|go back|not now|later|dismiss|skip|never mind|undo|don['’]?t|learn more|help)(?:$|[^a-z])|不|否|取消|关闭|返回|保留|稍后|暂不|以后|跳过|再想想|了解)/i

/**
 * By what stands around a button, which itself may say no more than yes. In a dialog every button answers the question
 * but those that leave it.
 */
export function isFinalAnswer(label: string, around: string, { isInDialog = false } = {}): boolean {
  const answer = label.trim()
  if (refusal.test(answer) || !/\p{L}/u.test(answer)) return false
  if (!isInDialog && !consent.test(answer)) return false
  // The sum stands beside each step of an order.
  return announcesDeed(around) || (decision.test(answer) && total.test(around))
}

/** There is more in such a text than a question, so a word alone says nothing. */
function announcesDeed(text: string): boolean {
  if (irrevocable.test(text) || announced.test(text)) return true
  const sentences = text.match(/[^.!?。！？\n]+[.!?。！？]?/g) ?? []
  return sentences.some((each) => (/[?？]$/.test(each) ? isFinalQuestion(each) : isFinalLabel(each)))
}

/** What sends a text once there is one, and before that only opens a field for it. */
export function isReplyLabel(label: string): boolean {
  return /^(?:reply|comment|answer|respond|评论|回复|留言)$/i.test(label.trim())
}
