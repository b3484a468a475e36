import { useAtomValue } from 'jotai'
import { X } from 'lucide-react'
import { useRef } from 'react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import styles from './AttachedImages.module.css'
import { attachImages, attachmentsProvider, removeAttachments, roomForImages } from './attachments.ts'

/** What goes along with the next question. */
export function AttachedImages({ threadId }: { readonly threadId: string }) {
  const { removeImage } = useTexts().conversation
  const images = useAtomValue(attachmentsProvider(threadId))
  if (images.length === 0) return null
  return (
    <div className={styles.images}>
      {images.map((image) => (
        <span key={image.id} className={styles.image}>
          <img src={image.address} alt="" draggable={false} />
          <CircleIconButton
            icon={X}
            size={22}
            iconSize={12}
            tooltip={removeImage}
            background="rgb(44 44 46 / 80%)"
            iconColour="#fff"
            className={styles.remove ?? ''}
            onPressed={() => removeAttachments(threadId, [image])}
          />
        </span>
      ))}
    </div>
  )
}

/** Images from the person's computer. `input` is to stand somewhere on the screen. */
export function useImageChoice(threadId: string | undefined, takeKeyboard: () => void) {
  const files = useRef<HTMLInputElement>(null)
  const choose = async () => {
    if (threadId === undefined || !files.current) return
    try {
      const room = await roomForImages(threadId)
      files.current.multiple = room > 1
      if (room > 0) files.current.click()
    } catch (error) {
      await sayNotAttached(error)
    }
  }
  const attach = async (input: HTMLInputElement) => {
    const chosen = [...(input.files ?? [])]
    // The same file can be chosen again.
    input.value = ''
    if (threadId === undefined) return
    takeKeyboard()
    await attachImages(threadId, chosen).catch(sayNotAttached)
  }
  const input = (
    <input
      ref={files}
      type="file"
      accept="image/png,image/jpeg,image/webp,image/gif"
      hidden
      data-testid="conversation-image-files"
      onChange={({ currentTarget }) => void attach(currentTarget)}
    />
  )
  return { choose, input }
}

export function sayNotAttached(error: unknown): Promise<void> {
  return presentActionError(error, currentTranslations().conversation.uploadImages)
}
