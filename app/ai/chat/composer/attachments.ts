import { atom, type PrimitiveAtom } from 'jotai'
import { type OperationResult, throwFailure } from '../../../core_bridge/runtime/repository_support.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { StateError } from '../../../platform/state_error.ts'
import { store } from '../../../platform/store.ts'
import { agentThreadRepository as repository } from '../conversation/agent_thread_repository.ts'
import { brokenImageLimit } from './image_limits.ts'

/** An image that waits in the composer. It goes to the core while the person still types. */
interface ComposerImageAttachment {
  /** Also the name of its upload. */
  readonly id: string
  readonly size: number
  readonly address: string
  readonly upload: Promise<OperationResult<unknown>>
}

/** Every chat has its own. */
const attachments = new Map<string, PrimitiveAtom<readonly ComposerImageAttachment[]>>()
const pieceLength = 64 * 1024

export function attachmentsProvider(threadId: string): PrimitiveAtom<readonly ComposerImageAttachment[]> {
  return attachments.getOrInsertComputed(threadId, () => atom<readonly ComposerImageAttachment[]>([]))
}

/** How many more can go along. Fails with the limit when there is no room for another one. */
export async function roomForImages(threadId: string): Promise<number> {
  const limits = await repository.imageUploadLimits()
  throwFailure(limits)
  if (limits.outcome !== 'success') return 0
  const { maxCount } = limits.value
  const { length: count } = store.get(attachmentsProvider(threadId))
  if (count >= maxCount)
    throw new StateError(currentTranslations().conversation.imageCountLimit({ limit: maxCount }))
  return maxCount - count
}

/** All of them or none. Fails with what the person should know. */
export async function attachImages(threadId: string, files: readonly File[]): Promise<void> {
  const limits = await repository.imageUploadLimits()
  throwFailure(limits)
  if (limits.outcome !== 'success' || files.length === 0) return
  const provider = attachmentsProvider(threadId)
  const present = store.get(provider)
  const sizes = [...present, ...files].map(({ size }) => size)
  const refusal = brokenImageLimit(limits.value, sizes, currentTranslations().conversation)
  if (refusal !== undefined) throw new StateError(refusal)
  // By its name alone anything can be one.
  if (!(await Promise.all(files.map(isPicture))).every(Boolean)) throw new StateError(noPictureText())
  const added = files.map((file) => {
    const id = crypto.randomUUID()
    return { id, size: file.size, address: URL.createObjectURL(file), upload: upload(id, file) }
  })
  store.set(provider, [...present, ...added])
}

async function isPicture(file: File): Promise<boolean> {
  try {
    const picture = await createImageBitmap(file)
    picture.close()
    return true
  } catch {
    return false
  }
}

function noPictureText(): string {
  return pair('无法读取此图片', 'This image can’t be read')
}

async function upload(name: string, file: File): Promise<OperationResult<unknown>> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  for (let start = 0; start < bytes.length; start += pieceLength) {
    const sent = await repository.uploadImagePiece(name, start, bytes.subarray(start, start + pieceLength))
    if (sent.outcome !== 'success') return sent
  }
  return { outcome: 'success', value: undefined }
}

/** Sent, or no longer wanted: then the core forgets them as well. */
export function removeAttachments(
  threadId: string,
  removed: readonly ComposerImageAttachment[],
  { areSent = false } = {},
): void {
  const ids = new Set(removed.map(({ id }) => id))
  store.set(attachmentsProvider(threadId), (all) => all.filter(({ id }) => !ids.has(id)))
  for (const { id, address, upload } of removed) {
    URL.revokeObjectURL(address)
    if (!areSent) void upload.then(() => repository.uploadImagePiece(id, 0, new Uint8Array()))
  }
}
