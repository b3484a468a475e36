import { useAtomValue } from 'jotai'
import { Minus, Plus } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { SteppedValueControl } from '../../../design/controls/SteppedValueControl.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { readerFlows, readerFonts, readerPapers } from '../../../settings/preferences/reader_preference.ts'
import styles from './ReadingSettingsSheet.module.css'
import { paperColours, type ReaderLook, readerSteps, serifFonts } from './reader_look.ts'
import { changeReaderPreferences, readerPreferencesProvider } from './reader_records.ts'

/** How articles look. Every change is seen at once on the page behind the sheet. */
export function ReadingSettingsSheet() {
  const texts = useTexts().browser.reader
  const dismiss = useDismissEnclosingSheet()
  const look = useAtomValue(readerPreferencesProvider)
  // The reader says itself what could not be saved.
  const change = (changes: Partial<ReaderLook>) =>
    void changeReaderPreferences((known) => ({ ...known, ...changes })).catch(() => {})
  const stepper = (
    key: 'fontSize' | 'lineHeight' | 'margin',
    [decrease, increase]: readonly [ReactNode, ReactNode],
  ) => (
    <Row label={texts[key]}>
      <SteppedValueControl
        name={texts[key]}
        value={look[key]}
        steps={readerSteps[key]}
        decreaseGlyph={decrease}
        increaseGlyph={increase}
        onChanged={(value) => change({ [key]: value })}
      />
    </Row>
  )
  const signs = [<Minus key="minus" />, <Plus key="plus" />] as const
  return (
    <div className={styles.sheet} data-testid="reading-settings-sheet">
      <header className={styles.header}>
        <h2>{texts.settings}</h2>
        <GlassActionButton
          label={texts.done}
          height={36}
          cornerRadius={18}
          data-testid="reading-settings-done"
          onPressed={() => void dismiss()}
        />
      </header>
      <dl className={styles.table}>
        <Row label={texts.paper}>
          <ChoiceRow
            values={readerPapers}
            selected={look.paper}
            onSelected={(paper) => change({ paper })}
            drawn={(paper) => (
              <>
                <i className={styles.paper} style={{ background: paperColours[paper].background }} />
                {texts[paper]}
              </>
            )}
          />
        </Row>
        <Row label={texts.font}>
          <ChoiceRow
            values={readerFonts}
            selected={look.font}
            onSelected={(font) => change({ font })}
            drawn={(font) => (
              <span style={font === 'serif' ? ({ fontFamily: serifFonts } as CSSProperties) : undefined}>
                {texts[font]}
              </span>
            )}
          />
        </Row>
        {stepper('fontSize', ['A−', 'A+'])}
        {stepper('lineHeight', signs)}
        {stepper('margin', signs)}
        <Row label={texts.flow}>
          <ChoiceRow
            values={readerFlows}
            selected={look.flow}
            onSelected={(flow) => change({ flow })}
            drawn={(flow) => texts[flow]}
          />
        </Row>
      </dl>
    </div>
  )
}

function Row({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </>
  )
}

interface ChoiceRowProps<Value extends string> {
  readonly values: readonly Value[]
  readonly selected: Value
  readonly onSelected: (value: Value) => void
  readonly drawn: (value: Value) => ReactNode
}

function ChoiceRow<Value extends string>({ values, selected, onSelected, drawn }: ChoiceRowProps<Value>) {
  return (
    <div className={styles.choices}>
      {values.map((value) => (
        <PressableBox
          key={value}
          className={styles.choice}
          borderRadius={16}
          aria-pressed={value === selected}
          data-testid={`reading-settings-${value}`}
          onTap={() => onSelected(value)}
        >
          {drawn(value)}
        </PressableBox>
      ))}
    </div>
  )
}
