import { Image as ImageIcon } from 'lucide-react'
import { type CSSProperties, useEffect, useState } from 'react'
import type { AgentThreadImage } from '../../../../protocol/agent_threads.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { agentThreadRepository as repository } from '../conversation/agent_thread_repository.ts'
import styles from './ConversationImageTile.module.css'

type Phase = 'loading' | 'shown' | 'unreadable' | 'missing'

/** Has its size from the start, so that nothing moves when the picture comes. */
export function ConversationImageTile({ image }: { readonly image: AgentThreadImage }) {
  const { imageUnavailableRetry } = useTexts().conversation
  const [path, setPath] = useState<string>()
  const [phase, setPhase] = useState<Phase>('loading')
  const [attempt, setAttempt] = useState(0)
  const { threadId, id, width, height } = image
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt needs a path of its own
  useEffect(() => {
    let isWanted = true
    void repository.offerImage({ threadId, id }).then((offered) => {
      if (!isWanted) return
      if (offered.outcome === 'success') setPath(offered.value)
      else setPhase('missing')
    })
    return () => {
      isWanted = false
    }
  }, [threadId, id, attempt])
  const retry = () => {
    setPhase('loading')
    setAttempt(attempt + 1)
  }
  const ratio = height < 1 ? 16 / 9 : width / height
  return (
    <div
      className={styles.tile}
      style={{ '--ratio': ratio } as CSSProperties}
      data-testid={`conversation-image-content-${id}`}
    >
      {phase === 'loading' && <Spinner size={20} />}
      {phase === 'unreadable' && <ImageIcon aria-hidden size={28} />}
      {phase === 'missing' && (
        <GlassActionButton
          label={imageUnavailableRetry}
          width="100%"
          background="transparent"
          onPressed={retry}
        />
      )}
      {path && phase !== 'missing' && phase !== 'unreadable' && (
        <img
          src={path}
          alt=""
          draggable={false}
          data-shown={phase === 'shown' || undefined}
          data-testid={`conversation-image-${id}`}
          onLoad={() => setPhase('shown')}
          onError={() => setPhase('unreadable')}
        />
      )}
    </div>
  )
}
