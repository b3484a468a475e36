import { CircleMinus, CirclePlus, type LucideIcon } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useTexts } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import { showGlassSheet } from '../overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../overlays/sheet_scope.ts'
import { PressableBox } from '../press/PressableBox.tsx'
import frame from './field_frame.module.css'
import { SettingsTextFieldBox } from './SettingsTextFieldBox.tsx'
import styles from './StringListEditor.module.css'

interface StringListEditorProps {
  /** What the list holds. */
  readonly label: string
  /** The hint where a new item is typed. */
  readonly placeholder: string | undefined
  readonly items: readonly string[]
  readonly onChanged: (items: readonly string[]) => void
}

/** Texts of the person's own, each removed by a tap and added in a sheet. */
export function StringListEditor({ label, placeholder, items, onChanged }: StringListEditorProps) {
  const texts = useTexts().settingsFields
  const add = async () => {
    const item = await showAddListItemSheet(() => texts.addContext({ label }), placeholder)
    if (item) onChanged([...items, item])
  }
  return (
    <div className={styles.list}>
      {items.map((item, place) => (
        <SettingsListRow
          // biome-ignore lint/suspicious/noArrayIndexKey: a text may stand there twice
          key={place}
          text={item}
          icon={CircleMinus}
          // Of two equal texts the first one goes: nobody sees which.
          onTap={() => onChanged(items.toSpliced(items.indexOf(item), 1))}
        />
      ))}
      <SettingsListRow text={texts.addItem} icon={CirclePlus} onTap={() => void add()} />
    </div>
  )
}

interface SettingsListRowProps {
  readonly text: string
  readonly icon: LucideIcon
  readonly onTap: () => void
}

function SettingsListRow({ text, icon: Icon, onTap }: SettingsListRowProps) {
  return (
    <PressableBox className={`${frame.frame} ${styles.row}`} borderRadius={14} onTap={onTap}>
      <span>{text}</span>
      <Icon aria-hidden size={16} />
    </PressableBox>
  )
}

/** Resolves with what was typed; with nothing when the sheet was closed. */
export function showAddListItemSheet(title: () => string, placeholder?: string): Promise<string | undefined> {
  return showGlassSheet<string>(() => ({
    title: title(),
    children: <ListItemEntryForm name={title()} placeholder={placeholder} />,
  }))
}

function ListItemEntryForm({ name, placeholder }: { name: string; placeholder: string | undefined }) {
  const texts = useTexts().settingsFields
  const dismissEnclosingSheet = useDismissEnclosingSheet()
  const [text, setText] = useState('')
  const submit = (event?: FormEvent) => {
    event?.preventDefault()
    void dismissEnclosingSheet(text)
  }
  return (
    <form className={styles.entry} onSubmit={submit}>
      <SettingsTextFieldBox
        autoFocus
        label={name}
        value={text}
        onChanged={setText}
        placeholder={placeholder ?? texts.newItemPlaceholder}
        data-testid="browser-settings-new-item"
      />
      <GlassActionButton label={texts.add} onPressed={submit} data-testid="browser-settings-add-item" />
    </form>
  )
}
