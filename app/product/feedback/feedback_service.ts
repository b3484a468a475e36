import { pair } from '../../l10n/l10n.ts'
import { startRecord } from '../../platform/start_record.ts'

const address = startRecord.services?.feedback

/** Where feedback can go at all. */
export const hasFeedbackService = address !== ''

/** Tells the person where the words go, before they are sent. */
export function whereFeedbackGoes(): string {
  if (address === undefined) {
    return pair(
      '还没有设置反馈服务：你写的内容只保存在这台电脑上。',
      'No feedback service has been set: what you write stays on this computer.',
    )
  }
  if (address === '') {
    return pair(
      '已关闭反馈服务，暂时无法提交。',
      'The feedback service is switched off, so nothing can be sent.',
    )
  }
  const { host } = new URL(address)
  return pair(`你写的内容会发送到 ${host}。`, `What you write goes to ${host}.`)
}
