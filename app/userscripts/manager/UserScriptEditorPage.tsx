import { useAtomValue } from 'jotai'
import { Check } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { GlassNavPage } from '../../design/bars/GlassNavPage.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { useNoticed } from '../../design/press/noticed.ts'
import { pushPage } from '../../design/routes/pages.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { describeErrorForUser } from '../../shell/error_messages.ts'
import { ScriptFailure } from './ScriptFailure.tsx'
import styles from './UserScriptEditorPage.module.css'
import { UserScriptNotes } from './UserScriptNotes.tsx'
import { installUserScript, userScriptListProvider } from './userscript_list.ts'
import { userScriptRepository } from './userscript_repository.ts'

interface UserScriptEditorProps {
  readonly loadSource: () => string | Promise<string>
  /** Where the script came from. */
  readonly link?: string | undefined
  /** Of the installed script that is edited. */
  readonly scriptId?: string | undefined
}

/** Nothing is installed before its source was on the screen. Resolves when the editor is closed. */
export function openUserScriptEditor(props: UserScriptEditorProps): Promise<void> {
  return pushPage(() => <UserScriptEditorPage {...props} />, { isDialog: true })
}

/** `received` is the file that a page has brought of it, if it could. */
export function openUserScriptEditorFor(link: string, received?: Promise<string | undefined>): Promise<void> {
  return openUserScriptEditor({
    link,
    loadSource: async () => userScriptRepository.fetchSource(link, await received),
  })
}

function UserScriptEditorPage({ loadSource, link, scriptId }: UserScriptEditorProps) {
  const texts = useTexts().browser.userScripts
  const page = useGlassModal()
  const { isBusy: isListBusy } = useAtomValue(userScriptListProvider)
  const [attempt, setAttempt] = useState(0)
  const [source, setSource] = useState<string>()
  const [loadError, setLoadError] = useState<unknown>()
  const [failure, setFailure] = useState<string>()
  const [isSaving, setIsSaving] = useState(false)
  const fieldId = useId()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the page keeps the loader that it was opened with
  useEffect(() => {
    let isLatest = true
    setLoadError(undefined)
    Promise.try(loadSource).then(
      (text) => isLatest && setSource(text),
      (error) => isLatest && setLoadError(error),
    )
    return () => {
      isLatest = false
    }
  }, [attempt])

  const save = async (text: string) => {
    setIsSaving(true)
    setFailure(undefined)
    try {
      await installUserScript({ source: text, pathLabel: link, scriptId })
      page.close()
    } catch (error) {
      setFailure(texts.operationFailed({ error: describeErrorForUser(error) }))
    }
    setIsSaving(false)
  }
  const isNoticed = useNoticed(source !== undefined) || link === undefined
  const canSave = source !== undefined && isNoticed && !isSaving && !isListBusy
  return (
    <GlassNavPage
      title={scriptId === undefined ? texts.newScript : texts.edit}
      onBack={() => page.close()}
      closeKey="userscript-editor-close"
      contentInset={16}
      contentWidth={960}
      compactTitle
      scrollable={false}
      trailing={
        <GlassActionButton
          icon={Check}
          label={scriptId === undefined ? texts.install : texts.save}
          background="var(--action)"
          onPressed={canSave ? () => void save(source) : undefined}
          data-testid="userscript-save"
        />
      }
      data-testid="userscript-editor"
    >
      {source !== undefined ? (
        <div className={styles.editor}>
          {link !== undefined && <p className={styles.link}>{link}</p>}
          {failure !== undefined && (
            <p role="alert" className={styles.failure} data-testid="userscript-error">
              {failure}
            </p>
          )}
          <UserScriptNotes source={source} isNew={scriptId === undefined} />
          <label htmlFor={fieldId}>{texts.source}</label>
          <textarea
            id={fieldId}
            className={styles.source}
            value={source}
            onChange={(event) => setSource(event.target.value)}
            disabled={isSaving}
            spellCheck={false}
            autoCapitalize="none"
            autoComplete="off"
            data-testid="userscript-source"
          />
          {isSaving && <progress className={styles.progress} />}
        </div>
      ) : loadError !== undefined ? (
        <ScriptFailure error={loadError} onRetry={() => setAttempt(attempt + 1)} />
      ) : (
        <Spinner />
      )}
    </GlassNavPage>
  )
}
