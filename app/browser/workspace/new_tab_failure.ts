import { pair } from '../../l10n/l10n.ts'

export function newTabFailureText(): string {
  return pair('新建标签页失败，请稍后重试。', 'Could not open a new tab. Please try again.')
}
