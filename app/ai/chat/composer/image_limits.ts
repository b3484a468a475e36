import type { ImageUploadLimits } from '../../../../protocol/agent_threads.ts'
import type { ValueOf } from '../../../../protocol/wire/wire.ts'
import type { Texts } from '../../../l10n/l10n.ts'

type Limits = ValueOf<typeof ImageUploadLimits>

const megabyte = 1024 * 1024

/** Why these can't all go along with one message; none when they can. */
export function brokenImageLimit(
  { maxCount, maxFileBytes, maxTotalBytes }: Limits,
  sizes: readonly number[],
  texts: Texts['conversation'],
): string | undefined {
  const inMegabytes = (bytes: number) => ({ limit: Math.trunc(bytes / megabyte) })
  if (sizes.length > maxCount) return texts.imageCountLimit({ limit: maxCount })
  if (sizes.some((size) => size > maxFileBytes)) return texts.imageFileLimit(inMegabytes(maxFileBytes))
  const total = sizes.reduce((sum, size) => sum + size, 0)
  return total > maxTotalBytes ? texts.imageTotalLimit(inMegabytes(maxTotalBytes)) : undefined
}
