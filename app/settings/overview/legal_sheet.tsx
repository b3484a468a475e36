import { ChevronRight } from 'lucide-react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import type { SettingsSectionEntry } from '../categories.ts'
import styles from './SettingsOverview.module.css'

/** Resolves with the entry chosen. */
export function openLegalSheet(
  entries: readonly SettingsSectionEntry[],
): Promise<SettingsSectionEntry | undefined> {
  return showGlassSheet<SettingsSectionEntry>(() => ({
    title: currentTranslations().settings.dashboard.more,
    children: <LegalEntries entries={entries} />,
  }))
}

function LegalEntries({ entries }: { readonly entries: readonly SettingsSectionEntry[] }) {
  const dismissEnclosingSheet = useDismissEnclosingSheet()
  return (
    <div className={styles.legal}>
      <SettingsSection>
        {entries.map((entry) => (
          <SettingsRow
            key={entry.id}
            title={entry.title}
            leading={<entry.icon aria-hidden size={22} />}
            trailing={<ChevronRight aria-hidden size={14} />}
            onTap={() => void dismissEnclosingSheet(entry)}
          />
        ))}
      </SettingsSection>
      <GlassActionButton
        width="100%"
        label={useTexts().app.cancel}
        onPressed={() => void dismissEnclosingSheet()}
      />
    </div>
  )
}
