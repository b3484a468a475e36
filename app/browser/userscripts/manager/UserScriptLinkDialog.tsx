import { useState } from 'react'
import { SettingsTextFieldBox } from '../../../design/form/SettingsTextFieldBox.tsx'
import { GlassAlertDialog } from '../../../design/overlays/GlassAlertDialog.tsx'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { showGlassModal } from '../../../design/overlays/overlay_stack.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { readScriptLink } from './script_links.ts'
import styles from './UserScriptLinkDialog.module.css'

export function askForScriptLink(): Promise<string | undefined> {
  return showGlassModal<string>(() => <UserScriptLinkDialog />)
}

function UserScriptLinkDialog() {
  const texts = useTexts().browser.userScripts
  const dialog = useGlassModal<string>()
  const [text, setText] = useState('')
  const [isRefused, setIsRefused] = useState(false)
  const submit = () => {
    const link = readScriptLink(text)
    if (link === undefined) setIsRefused(true)
    else dialog.close(link)
  }
  return (
    <GlassAlertDialog
      title={texts.link}
      actions={[
        { label: texts.cancel, onPressed: () => dialog.close() },
        { label: texts.continueLabel, onPressed: submit, testId: 'userscript-link-submit' },
      ]}
    >
      <form
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault()
          submit()
        }}
      >
        <SettingsTextFieldBox
          value={text}
          onChanged={setText}
          placeholder="https://…/script.user.js"
          label={texts.link}
          inputMode="url"
          autoFocus
          data-testid="userscript-link"
        />
        {isRefused && <p role="alert">{texts.invalidUrl}</p>}
      </form>
    </GlassAlertDialog>
  )
}
