/**
 * What cannot be taken back: to order, pay, send, publish, delete or give access. An assistant prepares it, and the
 * person presses it. The words of buttons in both languages of the browser.
 */
const english =
  /^(?:(?:yes|ok|and|&|now|,)\s+)*(?:place (?:your |the |my )?order|(?:complete|confirm|submit|finish) (?:your |the |my )?(?:order|purchase|payment|booking)|order(?: now| and pay)?$|buy|pay|purchase|checkout and pay|book (?:now|it)|subscribe|donate|transfer|withdraw|send|reply all|publish|post(?: now| it| comment| reply)?$|tweet|delete|remove (?:account|user|member|access|permanently)|erase|discard|share(?: with|$)|invite|grant|authori[sz]e|give access|allow access|revoke|make (?:public|admin|owner)|change (?:role|owner|access))\b/i
const chinese =
  /^(?:确认|确定|立即|马上|去|现在|提交)*(?:订购|下单|提交订单|订单|购买|支付|付款|结算并支付|转账|提现|捐款|订阅|发送|发出|寄出|回复全部|发布|发表|发帖|删除|清空|永久移除|分享|共享|邀请|授权|授予|允许访问|撤销授权|设为公开|设为管理员)/

export function finalWords(label: string): boolean {
  const text = label.trim().replace(/^[^\p{L}]+/u, '')
  return english.test(text) || chinese.test(text)
}
