import { useAtomValue, useSetAtom } from 'jotai'
import { BookOpen, ChevronLeft, CircleCheck, Files, Moon, MoonStar, RotateCcw } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import type { ReadingPaceMode } from '../../../protocol/learning/blocks.ts'
import type { SectionStudy, SectionWindow } from '../../../protocol/learning/service.ts'
import { GlassNavPage } from '../../design/bars/GlassNavPage.tsx'
import { GlassTopBarAction } from '../../design/bars/GlassTopBarAction.tsx'
import { PageScrollArea } from '../../design/bars/PageScrollArea.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { SegmentedTabStrip } from '../../design/controls/SegmentedTabStrip.tsx'
import { loadFormulaDrawing } from '../../design/formulas/formula_drawing.ts'
import { useDoubleClickGuard } from '../../design/overlays/double_clicks.ts'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { LoadFailureView } from '../kit/failures.tsx'
import { LearningProgressBar } from '../kit/LearningProgressBar.tsx'
import { isNotFound, useCloseWhenGone } from '../kit/use_close_when_gone.ts'
import { useLostFocus } from '../kit/use_lost_focus.ts'
import { learningRepository, type SectionKey } from '../learning_repository.ts'
import { askAgain, closeSection, placementCalls } from '../lessons/section_card/card_study.ts'
import { SectionCard } from '../lessons/section_card/SectionCard.tsx'
import { UnitGenerationPanel } from '../levels/UnitGenerationPanel.tsx'
import type { SectionPlace } from '../study_pages.tsx'
import { readSectionStudy, sectionSourcesProvider } from '../study_reads.ts'
import { OpenFollowups } from './OpenFollowups.tsx'
import { compareSources } from './open_sources.tsx'
import { ResumeLevel } from './ResumeLevel.tsx'
import styles from './SectionStudyScreen.module.css'
import { StudyRoute } from './StudyRoute.tsx'
import { firstCard, nextCard, nextToReview, nextWindow, visitTo } from './study_position.ts'

/** A section, one card at a time. */
export function SectionStudyScreen({
  notebookId,
  sectionId,
  windowIndex,
  blockId,
  isPlacement,
}: SectionPlace) {
  const texts = useTexts().sectionStudy
  const page = useGlassModal()
  const section = useMemo(() => ({ notebookId, sectionId }), [notebookId, sectionId])
  const [wanted, setWanted] = useState(windowIndex)
  const provider = useMemo(() => readSectionStudy({ ...section, windowIndex: wanted }), [section, wanted])
  const { value, error } = useAtomValue(provider)
  const readAgain = useSetAtom(provider)
  useCloseWhenGone(isNotFound(error), texts.gone)
  // The last window stays until the next one is there.
  const [shown, setShown] = useState<SectionStudy>()
  if (value && value !== shown) setShown(value)
  const window = shown?.window
  // What the person is in stays, also when its last answer has made the next one the place to go on.
  if (wanted === undefined && window) setWanted(window.index)
  useEffect(() => () => void closeSection(section), [section])
  // Before the first one is seen in its raw form.
  useEffect(() => void loadFormulaDrawing().catch(() => {}), [])
  const [isCalm, setCalm] = useState(false)

  return (
    <GlassNavPage
      title={window ? windowTitle(window) : texts.section}
      compactTitle
      onBack={() => page.close()}
      closeKey="section-back"
      backgroundColour="var(--paper)"
      contentInset={16}
      contentWidth={1024}
      scrollable={false}
      trailing={
        <span className={styles.actions}>
          <GlassTopBarAction
            icon={isCalm ? MoonStar : Moon}
            label={texts.calmPace}
            iconColour={isCalm ? 'var(--accent)' : undefined}
            onTap={() => setCalm(!isCalm)}
            data-testid="section-calm"
          />
          <GlassTopBarAction
            icon={Files}
            label={texts.compareSources}
            onTap={() => void compareSources(section)}
            data-testid="section-sources"
          />
        </span>
      }
      data-testid="section-study"
    >
      {shown && window ? (
        <Window
          section={section}
          window={window}
          firstBlock={blockId}
          isPlacement={isPlacement}
          isLevelUnderWay={shown.isLevelUnderWay}
          isCalm={isCalm}
          onWindowChosen={setWanted}
          onEnd={() => page.close()}
        />
      ) : (
        <PageScrollArea>
          {shown && error === undefined ? (
            <UnitGenerationPanel
              level={{ notebookId, compilationId: shown.compilationId, unitId: sectionId }}
            />
          ) : error === undefined ? (
            <div className={styles.reading}>
              <LearningProgressBar />
            </div>
          ) : (
            <LoadFailureView error={error} onRetry={() => void readAgain()} />
          )}
        </PageScrollArea>
      )}
    </GlassNavPage>
  )
}

/** What the test has come to, and what there is to do next. Whoever has not answered hears nothing. */
async function tellPlacement({ notebookId, sectionId }: SectionKey): Promise<void> {
  const result = await learningRepository.getNotebookDetail(notebookId)
  if (result.outcome !== 'success') return
  const { curriculum, placement } = result.value
  const section = curriculum.flatMap(({ units }) => units).find(({ id }) => id === sectionId)
  if (!section || placement?.sectionId === sectionId) return
  const { skipped, skippedMore, toLearn } = currentTranslations().sectionStudy.placement
  if (section.progress !== 'skipped') showBrowserToast(BookOpen, toLearn(section))
  else showBrowserToast(CircleCheck, (placement ? skippedMore : skipped)(section))
}

/** Nothing is finished while a card is wrong, also when it is the only one left and comes back another time. */
async function tellEnd({ notebookId, sectionId }: SectionKey, isReview: boolean): Promise<void> {
  const result = await learningRepository.getNotebookDetail(notebookId)
  if (result.outcome !== 'success') return
  const sections = result.value.curriculum.flatMap(({ units }) => units)
  const isOpen = sections.some(({ id, progress }) => id === sectionId && progress === 'needsReview')
  const { reviewOver, stillOpen, lastCard, mistakesComeBack } = currentTranslations().sectionStudy
  const [over, open] = isReview ? [reviewOver, stillOpen] : [lastCard, mistakesComeBack]
  showBrowserToast(isOpen ? RotateCcw : CircleCheck, isOpen ? open : over)
}

const windowTitle = ({ index, count }: SectionWindow) =>
  currentTranslations().sectionStudy.partOf({ number: index + 1, count })

interface WindowProps {
  readonly section: SectionKey
  readonly window: SectionWindow
  readonly firstBlock: string | undefined
  readonly isPlacement: boolean | undefined
  readonly isLevelUnderWay: boolean
  readonly isCalm: boolean
  readonly onWindowChosen: (index: number) => void
  readonly onEnd: () => void
}

function Window(props: WindowProps) {
  const { section, window, firstBlock, isPlacement, isLevelUnderWay, isCalm, onWindowChosen, onEnd } = props
  const texts = useTexts().sectionStudy
  const { index, count, items } = window
  const come = (wanted?: string) => {
    const visit = visitTo(window, wanted)
    // Whoever reviews a card doesn't want all the others again, but comes back to it from one of them.
    const skipped = visit === 'review' ? window.completedBlocks.filter((id) => id !== wanted) : []
    return { index, at: firstCard(window, wanted), visit, skipped }
  }
  const [place, setPlace] = useState(() => come(firstBlock))
  /** In a window that is still on its way. */
  const [awaited, setAwaited] = useState<string>()
  if (place.index !== index) {
    setPlace(come(awaited))
    setAwaited(undefined)
  }
  // Whoever goes on to another card has chosen.
  const [arrival] = useState(place)
  const offersLevel = isLevelUnderWay && !isPlacement && place === arrival
  const goTo = (at: number) => setPlace({ ...place, at })
  const [cardPace, setCardPace] = useState<ReadingPaceMode>('standard')
  const { value: { sources } = {} } = useAtomValue(sectionSourcesProvider(section))
  const block = items[place.at]
  const cardBox = useRef<HTMLDivElement>(null)
  const followFocus = useLostFocus(() => cardBox.current?.querySelector<HTMLElement>('article'))
  const guardClicks = useDoubleClickGuard(block?.id)
  if (!block) return <p className={styles.empty}>{texts.emptyPart}</p>

  const shared = {
    section,
    window,
    sources,
    onOpenSource: (sourceId: string) => void compareSources(section, sourceId),
    onPaceModeChanged: setCardPace,
  }
  const isTest = isPlacement && block.id === firstBlock
  const goOn = () => {
    if (isTest) void tellPlacement(section)
    if (isTest) return onEnd()
    const isReview = place.visit === 'review'
    const missed = isReview ? nextToReview(window, place.at) : undefined
    const skipped = isReview ? [...place.skipped, block.id] : place.skipped
    if (missed) {
      const { windowIndex, blockId } = missed
      askAgain(section, blockId)
      if (windowIndex === index) return setPlace({ ...place, at: firstCard(window, blockId), skipped })
      setAwaited(blockId)
      return onWindowChosen(windowIndex)
    }
    const card = nextCard(window, place.at, skipped)
    if (card !== undefined) return setPlace({ ...place, at: card, skipped })
    const next = nextWindow(window, place.visit)
    if (next !== undefined) return onWindowChosen(next)
    void tellEnd(section, isReview)
    onEnd()
  }
  const isSlow = isCalm || cardPace === 'calmFocus' || window.paceMode === 'calmFocus'
  return (
    <PageScrollArea listed={block.id}>
      <div className={styles.study}>
        <div {...followFocus} className={styles.main} onClickCapture={guardClicks} data-pictured>
          <LearningProgressBar value={window.progress} label={texts.progress} />
          {count > 1 && (
            <SegmentedTabStrip
              label={texts.parts}
              segments={Array.from({ length: count }, (_, at) => ({
                label: texts.part({ number: at + 1 }),
                key: `section-part-${at}`,
              }))}
              selectedIndex={index}
              onChanged={onWindowChosen}
            />
          )}
          {isSlow && (
            <p className={styles.calm} data-testid="calm-banner">
              {texts.calmNote}
            </p>
          )}
          {offersLevel && <ResumeLevel {...section} />}
          <OpenFollowups {...shared} key={`followups ${block.id}`} currentBlock={block.id} />
          <div ref={cardBox} key={block.id} className={styles.card}>
            <SectionCard
              {...shared}
              block={block}
              onDone={goOn}
              calls={isTest ? placementCalls : undefined}
            />
          </div>
          {place.at > 0 && (
            <GlassActionButton
              icon={ChevronLeft}
              label={texts.previousCard}
              height={56}
              background="transparent"
              className={styles.previous ?? ''}
              onPressed={() => goTo(place.at - 1)}
              data-testid="card-previous"
            />
          )}
        </div>
        <StudyRoute section={section} window={window} sources={sources} current={place.at} onChosen={goTo} />
      </div>
    </PageScrollArea>
  )
}
