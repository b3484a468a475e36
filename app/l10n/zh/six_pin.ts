import type { Argument } from '../forms.ts'

export const sixPin = {
  mismatchError: '两次输入的密码不一致，请重新输入。',
  backoffMessage: ({ message, seconds }: { message: Argument; seconds: Argument }) =>
    `${message} 请等待 ${seconds} 秒后重试。`,
}
