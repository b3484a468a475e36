import { PencilLine } from 'lucide-react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { usePushPage } from '../../design/routes/pages.ts'
import { useTexts } from '../../l10n/l10n.ts'
import type { SectionKey } from '../learning_repository.ts'

/** Leads to the activities of the same text, where somebody may have left half an answer and look for it here. */
export function ResumeLevel({ notebookId, sectionId }: SectionKey) {
  const texts = useTexts().sectionStudy
  const pushPage = usePushPage()
  const open = async () => {
    const { LevelScreen } = await import('../levels/LevelScreen.tsx')
    await pushPage(() => <LevelScreen notebookId={notebookId} unitId={sectionId} />)
  }
  return (
    <GlassActionButton
      icon={PencilLine}
      label={texts.resumeLevel}
      width="100%"
      height={56}
      cornerRadius={28}
      onPressed={() => void open()}
      data-testid="section-level"
    />
  )
}
