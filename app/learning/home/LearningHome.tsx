import { useAtomValue } from 'jotai'
import { BookOpen, ChevronLeft, Compass, Plus, Sun, X } from 'lucide-react'
import { useState } from 'react'
import { GlassBottomBar } from '../../design/bars/GlassBottomBar.tsx'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { usePagePosition } from '../../design/controls/page_position.ts'
import { SegmentedPager } from '../../design/controls/SegmentedPager.tsx'
import { easeOutCubic } from '../../design/motion/motion.ts'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { CountBadge } from '../../design/pieces/CountBadge.tsx'
import { TopProgressiveBlur } from '../../design/pieces/edge_fades.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { AmbientGlow } from '../../design/surface/AmbientGlow.tsx'
import { useWidthOf } from '../../design/use_width_of.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { dailyFlowProvider } from '../study_reads.ts'
import styles from './LearningHome.module.css'
import { newNotebook } from './open_text_form.tsx'
import { NotebookShelfPage } from './shelf/NotebookShelfPage.tsx'
import { CourseSquarePage } from './square/CourseSquarePage.tsx'
import { TodayPage } from './today/TodayPage.tsx'

const wideFrom = 840
const pageChange = { durationMs: 360, curve: easeOutCubic }
const places = [
  { name: 'today', icon: Sun, Page: TodayPage },
  { name: 'shelf', icon: BookOpen, Page: NotebookShelfPage },
  { name: 'square', icon: Compass, Page: CourseSquarePage },
] as const
const shelf = 1
const buttonFill = 'light-dark(#fff, #353740)'

/** Where somebody goes on learning: what is due today, all notebooks, and books to begin with. */
export function LearningHome() {
  const texts = useTexts().learningHome
  const page = useGlassModal()
  const [box, isWide] = useWidthOf(wideFrom)
  const [selected, setSelected] = useState(0)
  const position = usePagePosition()
  const reviews = useDueReviews()
  const name = places[selected]?.name ?? 'today'

  const pages = (
    <SegmentedPager
      className={styles.pages ?? ''}
      selectedIndex={selected}
      onChanged={setSelected}
      position={position}
      transition={pageChange}
      pages={places.map(({ name, Page }) => ({ key: `learning-${name}`, content: <Page isWide={isWide} /> }))}
    />
  )
  return (
    <div ref={box} className={styles.home} data-wide={isWide || undefined} data-testid="learning-home">
      <AmbientGlow className={styles.lamp} />
      {isWide && (
        <nav className={styles.side} aria-label={texts.sideBar}>
          <h1>{texts.title}</h1>
          {places.map(({ name, icon: Icon }, at) => (
            <PressableBox
              key={name}
              className={styles.entry}
              borderRadius={10}
              aria-current={at === selected ? 'page' : undefined}
              onTap={() => setSelected(at)}
              data-testid={`learning-tab-${name}`}
            >
              <Icon aria-hidden size={20} />
              <span>{texts.pages[name]}</span>
              {at === 0 && <CountBadge count={reviews} />}
            </PressableBox>
          ))}
          <PressableBox
            className={`${styles.entry} ${styles.last}`}
            borderRadius={10}
            onTap={newNotebook}
            data-testid="new-notebook"
          >
            <Plus aria-hidden size={20} />
            <span>{texts.newNotebook}</span>
          </PressableBox>
        </nav>
      )}
      <main className={styles.main}>
        {isWide && (
          <header className={styles.head}>
            <h2>{texts.pages[name]}</h2>
            <CircleIconButton
              icon={X}
              size={40}
              background={buttonFill}
              tooltip={texts.backToBrowser}
              onPressed={() => page.close()}
              data-testid="learning-back"
            />
          </header>
        )}
        {pages}
      </main>
      {!isWide && (
        <>
          <TopProgressiveBlur className={styles.blur ?? ''} height="calc(var(--safe-top) + 24px)" />
          <div className={styles.bar}>
            <CircleIconButton
              icon={ChevronLeft}
              size={48}
              cornerRadius={24}
              background={buttonFill}
              tooltip={texts.backToBrowser}
              onPressed={() => page.close()}
              data-testid="learning-back"
            />
            <GlassBottomBar
              className={styles.tabs ?? ''}
              items={places.map(({ name, icon }, at) => ({
                label: texts.tabs[name],
                icon,
                key: `learning-tab-${name}`,
                badgeCount: at === 0 ? reviews : 0,
              }))}
              selectedIndex={selected}
              onSelected={setSelected}
              position={position}
              height={52}
              iconSize={18}
            />
            {selected === shelf && (
              <CircleIconButton
                icon={Plus}
                size={48}
                cornerRadius={24}
                background={buttonFill}
                tooltip={texts.newNotebook}
                onPressed={newNotebook}
                data-testid="new-notebook"
              />
            )}
          </div>
        </>
      )}
    </div>
  )
}

function useDueReviews(): number {
  const { value } = useAtomValue(dailyFlowProvider('standard'))
  const tasks = value?.blocks.flatMap((block) => block.tasks) ?? []
  return tasks.filter(({ action }) => action.tag === 'review').length
}
