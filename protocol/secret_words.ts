/** What only the person may read and write: passwords, cards and one-time codes. */
const names = new RegExp(
  [
    'passw|pwd|pass.?(?:code|phrase)|\\bpin\\b|one.?time|\\botp\\b|\\b2fa\\b',
    '(?:security|verification|authenticat(?:ion|or)|login|sms|confirmation|access|backup|recovery).?code',
    '(?:enter|type) (?:in )?(?:the |your |this )?code\\b|\\d.digit code|code (?:from your|(?:that )?we)|\\bm?-?tan\\b(?! ?\\w)',
    '(?:recovery|seed|secret) phrase|(?:private|secret|api).?key\\b|(?:security|secret) (?:answer|number)',
    'card.?(?:number|no\\b|info|details|holder)|(?:credit|debit|bank|payment).?card\\b|\\bcvc|\\bcvv|mm ?/ ?yy|(?:digits|number) on (?:the |your )?(?:front|back|card)',
    'kennwort|mot de passe|contrase[ñn]a|kreditkart|kartennummer|prüfziffer|num[eé]ro de (?:carte|tarjeta)',
    '密码|口令|信用卡|银行卡|借记卡|卡号|安全码|验证码|校验码|动态码|助记词|私钥|卡片?背面|收到的(?:数字|代码)',
  ].join('|'),
  'i',
)

/** By what a field is called, and what stands over it. */
export function isSecretName(name: string): boolean {
  return names.test(name.replaceAll('_', ' '))
}

/** As the networks of cards number them; the last digit is a check of the others. */
const cards =
  /^(?:4\d{12}(?:\d{3}){0,2}|(?:5[1-5]|2[2-7])\d{14}|3[47]\d{13}|3(?:0|[689])\d{12}|35\d{14}|6\d{15,18})$/

export function isCardNumber(text: string): boolean {
  const digits = text.replace(/[\s-]/g, '')
  if (!cards.test(digits)) return false
  const doubled = (digit: number) => (digit > 4 ? digit * 2 - 9 : digit * 2)
  const sum = [...digits]
    .toReversed()
    .reduce((total, digit, index) => total + (index % 2 === 1 ? doubled(Number(digit)) : Number(digit)), 0)
  return sum % 10 === 0
}
