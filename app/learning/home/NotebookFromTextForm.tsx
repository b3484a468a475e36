import { FolderOpen } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { SegmentedTabStrip } from '../../design/controls/SegmentedTabStrip.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { FeedbackTextField } from '../../design/pieces/FeedbackTextField.tsx'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { appLocaleProvider, useTexts } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { learningRepository } from '../learning_repository.ts'
import { createNotebook } from '../notebooks/create_notebook.tsx'
import { openNotebook } from '../notebooks/open_notebook.tsx'
import styles from './NotebookFromTextForm.module.css'
import { showPreparation } from './PreparationProgress.tsx'

const languages: readonly { readonly id: LearningLanguage; readonly label: string }[] = [
  { id: 'zh-CN', label: '简体中文' },
  { id: 'en', label: 'English' },
]
const longestText = 5_000_000

/** What was typed stays when somebody taps beside the sheet, until it has become a notebook or the browser ends. */
const drafts = new Map<string | undefined, { readonly title: string; readonly markdown: string }>()

/** Makes a notebook of a pasted text, or adds the text to one that is there. */
export function NotebookFromTextForm({ notebookId }: { readonly notebookId?: string }) {
  const {
    learningHome: { fromText: texts },
    notebookDetail,
  } = useTexts()
  const dismiss = useDismissEnclosingSheet()
  const [title, setTitle] = useState(() => drafts.get(notebookId)?.title ?? '')
  const [markdown, setMarkdown] = useState(() => drafts.get(notebookId)?.markdown ?? '')
  const [language, setLanguage] = useState(() => (store.get(appLocaleProvider) === 'zh' ? 0 : 1))
  const [isUploading, setUploading] = useState(false)
  const [error, setError] = useState<unknown>()
  const [wantsName, setWantsName] = useState(false)
  useEffect(() => void drafts.set(notebookId, { title, markdown }), [notebookId, title, markdown])
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const hasName = title.trim() !== ''
  const start = async () => {
    if (!hasName) return setWantsName(true)
    setUploading(true)
    setError(undefined)
    const result = await learningRepository.learnFromText({
      notebookId,
      title: title.trim(),
      markdown,
      language: languages[language]?.id ?? 'zh-CN',
    })
    setUploading(false)
    if (result.outcome === 'failure') setError(result.error)
    if (result.outcome === 'success') drafts.delete(notebookId)
    if (result.outcome !== 'success' || !isShown.current) return
    await dismiss()
    await showPreparation(result.value, { isOverMap: notebookId !== undefined })
  }
  const chooseFiles = async () => {
    await dismiss()
    const id = notebookId ?? (await createNotebook())?.id
    if (id !== undefined) await openNotebook(id, { isForFiles: true })
  }
  const isReady = markdown.trim() !== '' && !isUploading
  return (
    <div className={styles.form} data-testid="notebook-from-text">
      <header>
        <Picture />
        <h3>{texts.heading}</h3>
        <p>{texts.line}</p>
      </header>
      <FeedbackTextField
        value={title}
        onChanged={setTitle}
        placeholder={texts.name}
        maxLength={80}
        maxLines={1}
        isLocked={isUploading}
        data-testid="text-name"
      />
      <FeedbackTextField
        value={markdown}
        onChanged={setMarkdown}
        placeholder={texts.text}
        maxLength={longestText}
        minLines={5}
        maxLines={10}
        isLocked={isUploading}
        data-testid="text-to-learn"
      />
      {notebookId === undefined && (
        <SegmentedTabStrip
          label={texts.language}
          segments={languages.map(({ id, label }) => ({ label, key: `text-language-${id}` }))}
          selectedIndex={language}
          onChanged={isUploading ? undefined : setLanguage}
        />
      )}
      {error !== undefined && (
        <p role="alert" className={styles.error} data-testid="text-error">
          {describeErrorForUser(error)}
        </p>
      )}
      {wantsName && !hasName && (
        <p role="alert" className={styles.error}>
          {texts.nameMissing}
        </p>
      )}
      <FlowPrimaryButton
        label={isUploading ? texts.uploading : texts.start}
        onPressed={isReady ? () => void start() : undefined}
        data-testid="learn-from-text"
      />
      <GlassActionButton
        icon={FolderOpen}
        label={notebookDetail.flow.chooseFiles}
        width="100%"
        height={48}
        cornerRadius={24}
        background="transparent"
        onPressed={isUploading ? undefined : () => void chooseFiles()}
        data-testid="learn-from-files"
      />
    </div>
  )
}

/** A sound and a page become one card. */
function Picture() {
  return (
    <svg aria-hidden className={styles.picture} viewBox="0 0 180 96">
      <g className={styles.tile}>
        <rect x="20" y="22" width="56" height="56" rx="14" transform="rotate(-10 48 50)" />
        <path d="M34 46v10M41 40v22M48 44v14M55 37v26M62 45v10" transform="rotate(-10 48 50)" />
        <rect x="104" y="22" width="56" height="56" rx="14" transform="rotate(10 132 50)" />
        <path d="M118 40h28M118 50h28M118 60h18" transform="rotate(10 132 50)" />
      </g>
      <g className={styles.document}>
        <rect x="62" y="10" width="56" height="72" rx="12" />
        <path d="M74 30h32M74 42h32M74 54h20" />
      </g>
      <circle cx="116" cy="78" r="12" className={styles.badge} />
      <path d="M116 72.5v11M110.5 78h11" className={styles.plus} />
    </svg>
  )
}
