import { useAtomValue } from 'jotai'
import {
  BookOpen,
  ChevronDown,
  ChevronRight,
  Ellipsis,
  FileText,
  Layers,
  Share,
  Sparkles,
  Undo2,
} from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import type {
  CurriculumTrack,
  NotebookDetail,
  NotebookSummary,
  SourceCredit,
} from '../../../protocol/learning/service.ts'
import { GlassNavPage } from '../../design/bars/GlassNavPage.tsx'
import { GlassTopBarAction } from '../../design/bars/GlassTopBarAction.tsx'
import { GlassSearchField } from '../../design/controls/GlassSearchField.tsx'
import { BrowserSettingsOptionPicker } from '../../design/form/BrowserSettingsOptionPicker.tsx'
import { GroupedSection } from '../../design/lists/GroupedSection.tsx'
import { GroupedSectionRow } from '../../design/lists/GroupedSectionRow.tsx'
import { GlassMenuButton } from '../../design/menus/GlassMenuButton.tsx'
import { RowsToCome } from '../../design/motion/components/RowsToCome.tsx'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import { addTextTo } from '../home/open_text_form.tsx'
import { showPreparation } from '../home/PreparationProgress.tsx'
import { LearningAsyncView } from '../kit/LearningAsyncView.tsx'
import { showLearningSheet } from '../kit/learning_sheet.tsx'
import { isNotFound, useCloseWhenGone } from '../kit/use_close_when_gone.ts'
import { openNotebook } from '../notebooks/open_notebook.tsx'
import { notebookDetailProvider } from '../study_reads.ts'
import { EmptyMap, NoMaterial } from './EmptyMap.tsx'
import styles from './LearningMapScreen.module.css'
import { MapHead } from './MapHead.tsx'
import { type MapSection, sectionsOfMap } from './map_rows.ts'
import { toggleSquareSharing } from './share_notebook.ts'
import { UnitRow } from './UnitRow.tsx'

/** What a notebook teaches, and how much of it is known. */
export function LearningMapScreen({ notebookId }: { readonly notebookId: string }) {
  const texts = useTexts().learningMap
  const page = useGlassModal()
  const provider = notebookDetailProvider(notebookId)
  const { value: detail, error } = useAtomValue(provider)
  // The notebook can be deleted on its own page, which opens from here.
  useCloseWhenGone(isNotFound(error))
  return (
    <GlassNavPage
      title={texts.title}
      onBack={() => page.close()}
      closeKey="map-back"
      backgroundColour="var(--paper)"
      contentInset={24}
      contentWidth={720}
      trailing={detail && <MapActions detail={detail} />}
      data-testid="learning-map"
    >
      <LearningAsyncView provider={provider}>
        {(detail) => (
          <div className={styles.map}>
            <MapHead detail={detail} />
            {detail.isMadeWithoutAi && <WithoutAi notebookId={notebookId} />}
            {detail.curriculum.length === 0 ? (
              <EmptyMap notebook={detail.notebook} />
            ) : (
              <Curriculum notebookId={notebookId} curriculum={detail.curriculum} />
            )}
          </div>
        )}
      </LearningAsyncView>
    </GlassNavPage>
  )
}

function MapActions({ detail: { notebook, sourceCredits } }: { readonly detail: NotebookDetail }) {
  const { learningMap: texts, notebookDetail } = useTexts()
  const { id, sharedBook } = notebook
  return (
    <GlassMenuButton
      buttonAnchor="bottomRight"
      menuAnchor="topRight"
      triggerBuilder={(open) => (
        <span className={styles.actions}>
          <GlassTopBarAction
            icon={Layers}
            label={texts.credits.title}
            onTap={() => showCredits(sourceCredits)}
            data-testid="map-credits"
          />
          <GlassTopBarAction icon={Ellipsis} label={texts.more} onTap={open} data-testid="map-menu" />
        </span>
      )}
      entries={[
        {
          id: 'share',
          title: sharedBook ? texts.sharing.withdraw.entry : texts.sharing.share.entry,
          icon: sharedBook ? Undo2 : Share,
          onSelected: () => void toggleSquareSharing(notebook),
        },
        { id: 'upload', title: texts.addMaterial, icon: FileText, onSelected: () => addTextTo(id) },
        {
          id: 'progress',
          title: texts.preparation,
          icon: Sparkles,
          onSelected: () => void showPreparationOf(notebook),
        },
        {
          id: 'open-notebook',
          title: notebookDetail.flow.openNotebook,
          icon: BookOpen,
          onSelected: () => void openNotebook(id),
        },
      ]}
    />
  )
}

function showPreparationOf(notebook: NotebookSummary): Promise<void> {
  if (notebook.materialCount > 0) return showPreparation(notebook.id, { isOverMap: true })
  return showLearningSheet(() => ({
    title: currentTranslations().learningHome.preparation.title,
    children: <NoMaterial notebook={notebook} />,
  }))
}

function showCredits(credits: readonly SourceCredit[]): void {
  void showLearningSheet(() => {
    const { title, materials, none } = currentTranslations().learningMap.credits
    return {
      title,
      children:
        credits.length === 0 ? (
          <p className={styles.empty}>{none}</p>
        ) : (
          <GroupedSection title={materials}>
            {credits.map(({ title, author, edition }, place) => (
              <GroupedSectionRow
                // biome-ignore lint/suspicious/noArrayIndexKey: two may be called the same
                key={place}
                icon={FileText}
                title={title}
                subtitle={[author, edition].filter(Boolean).join(' · ')}
              />
            ))}
          </GroupedSection>
        ),
    }
  })
}

/** The notebook's own page connects a model, or makes the levels anew with it. */
function WithoutAi({ notebookId }: { readonly notebookId: string }) {
  return (
    <PressableBox
      className={styles.note}
      borderRadius={14}
      onTap={() => void openNotebook(notebookId)}
      data-testid="map-without-ai"
    >
      <span>
        {pair(
          '没有 AI 参与：题目取自资料原文。在笔记本里接入模型，可以让它重新出题。',
          'No AI took part: the questions come from the text itself. Connect a model in the notebook for better ones.',
        )}
      </span>
      <ChevronRight aria-hidden size={16} />
    </PressableBox>
  )
}

interface CurriculumProps {
  readonly notebookId: string
  readonly curriculum: readonly CurriculumTrack[]
}

const allTracks = 'all'

function Curriculum({ notebookId, curriculum }: CurriculumProps) {
  const texts = useTexts().learningMap
  const [chosen, setChosen] = useState(allTracks)
  const [query, setQuery] = useState('')
  const [expanded, setExpanded] = useState<ReadonlySet<number>>(new Set([0]))
  const place = chosen === allTracks ? undefined : Number(chosen)
  const sections = sectionsOfMap(curriculum, { place, query: useDeferredValue(query), expanded })
  const toggle = (place: number) => setExpanded((before) => before.symmetricDifference(new Set([place])))
  const hasMatch = place === undefined && query === '' ? true : sections.some(({ units }) => units.length > 0)
  return (
    <>
      <div className={styles.tools}>
        {curriculum.length > 1 && (
          <BrowserSettingsOptionPicker
            label={texts.track}
            options={[
              { value: allTracks, label: texts.allTracks },
              ...curriculum.map((track, place) => ({
                value: `${place}`,
                label: track.title ?? texts.core,
              })),
            ]}
            value={chosen}
            onChanged={setChosen}
            keyPrefix="map-track"
            side="left"
          />
        )}
        <GlassSearchField
          className={styles.search ?? ''}
          placeholder={texts.search}
          height={44}
          value={query}
          onChanged={setQuery}
          inputKey="map-search"
        />
      </div>
      {hasMatch ? (
        sections.map((section) => (
          <Track key={section.place} {...{ notebookId, section }} onToggled={() => toggle(section.place)} />
        ))
      ) : (
        <p className={styles.empty}>{texts.noMatch}</p>
      )}
    </>
  )
}

/** More than a window has room for. */
const builtAtFirst = 10

interface TrackProps {
  readonly notebookId: string
  readonly section: MapSection
  readonly onToggled: () => void
}

function Track({ notebookId, section, onToggled }: TrackProps) {
  const texts = useTexts().learningMap
  const { place, track, hasHeader, masteredCount, units } = section
  const title = track.title ?? texts.core
  const [builtCount, setBuiltCount] = useState(builtAtFirst)
  return (
    <section className={styles.track} aria-label={title}>
      {hasHeader && (
        <PressableBox
          className={styles.header}
          borderRadius={14}
          onTap={onToggled}
          aria-expanded={units.length > 0}
          data-testid={`map-track-${place}`}
        >
          <ChevronDown aria-hidden size={16} data-closed={units.length === 0 || undefined} />
          <h3>{title}</h3>
          <span>{texts.mastered({ mastered: masteredCount, all: track.units.length })}</span>
        </PressableBox>
      )}
      {units.slice(0, builtCount).map((unit) => (
        <UnitRow key={unit.id} {...{ notebookId, unit }} />
      ))}
      {units.length > builtCount && (
        <RowsToCome builtCount={builtCount} count={units.length} onNear={setBuiltCount} />
      )}
    </section>
  )
}
