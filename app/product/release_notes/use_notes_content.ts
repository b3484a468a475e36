import { useAtomValue } from 'jotai'
import { appLocaleProvider } from '../../l10n/l10n.ts'
import type { ReleaseNoteEntry, ReleaseNotesContent } from './release_notes_json.ts'

/** The notes of an entry in the language in use, or in English. */
export function useNotesContent({ notes }: ReleaseNoteEntry): ReleaseNotesContent {
  const locale = useAtomValue(appLocaleProvider)
  return (notes.get(locale) ?? notes.get('en')) as ReleaseNotesContent
}
