import { useAtomValue } from 'jotai'
import { CircleIcon, RefreshCw, Timer } from 'lucide-react'
import { useState } from 'react'
import type {
  DailyFlow,
  DailyFlowBlock,
  DailyTask,
  NotebookSummary,
  StudyDuration,
} from '../../../../protocol/learning/service.ts'
import { GroupedSection } from '../../../design/lists/GroupedSection.tsx'
import { GroupedSectionRow } from '../../../design/lists/GroupedSectionRow.tsx'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { LearningAsyncView } from '../../kit/LearningAsyncView.tsx'
import { LearningPageHeader } from '../../kit/LearningPageHeader.tsx'
import { openSection } from '../../study_pages.tsx'
import { dailyFlowProvider, notebookShelfListProvider, squareBookListProvider } from '../../study_reads.ts'
import { CardRow } from '../CardRow.tsx'
import { HomePageFrame, type HomePageProps } from '../HomePageFrame.tsx'
import { showPreparation } from '../PreparationProgress.tsx'
import { openTextbooks } from '../square/open_textbooks.tsx'
import { BookTile, TopicCard } from './book_cards.tsx'
import { ContinueCard } from './ContinueCard.tsx'
import { DailyMinutesBadge } from './DailyMinutesBadge.tsx'
import { placeOfTask } from './place_of_task.ts'
import styles from './TodayPage.module.css'

const minutesOf: Readonly<Record<StudyDuration, number>> = { short: 10, standard: 25, extended: 45 }
const durations = Object.keys(minutesOf) as StudyDuration[]

/** What is due today, for as much time as there is. */
export function TodayPage({ isWide }: HomePageProps) {
  const { today: texts, pages } = useTexts().learningHome
  const [duration, setDuration] = useState<StudyDuration>('standard')
  const choose = async (chosen: StudyDuration) => {
    // The plan from before stays until the new one is there.
    await store.set(dailyFlowProvider(chosen))
    setDuration(chosen)
  }
  return (
    <HomePageFrame>
      <header className={styles.head}>
        <div className={styles.greeting}>
          <h2>{isWide ? texts.curiosity : pages.today}</h2>
          <p>{isWide ? texts.everyThought : texts.curiosity}</p>
        </div>
        <GlassMenuButton
          buttonAnchor="bottomRight"
          menuAnchor="topRight"
          triggerBuilder={(open) => (
            <DailyMinutesBadge label={texts.duration} minutes={minutesOf[duration]} onTap={open} />
          )}
          entries={durations.map((id) => ({
            id,
            title: texts.minutes({ minutes: minutesOf[id] }),
            icon: Timer,
            selected: id === duration,
            onSelected: () => choose(id),
          }))}
        />
      </header>
      <LearningAsyncView provider={dailyFlowProvider(duration)}>
        {(flow) => <DayPlan flow={flow} />}
      </LearningAsyncView>
    </HomePageFrame>
  )
}

function DayPlan({ flow: { blocks } }: { readonly flow: DailyFlow }) {
  const texts = useTexts().learningHome.today
  const { value: books = [] } = useAtomValue(squareBookListProvider)
  const tasks = blocks.flatMap((block) => block.tasks.map((task) => ({ block, task })))
  return (
    <>
      {tasks.length === 0 ? (
        <section className={styles.padded}>
          <h3 className={styles.title}>{texts.resume}</h3>
          <div className={styles.card}>
            <LearningPageHeader title={texts.nothingTitle} subtitle={texts.nothingLine} />
          </div>
        </section>
      ) : (
        <CardRow title={texts.resume} gap={12} data-testid="今日继续学习区">
          {tasks.map(({ block, task }) => (
            <ContinueCard key={`${block.notebookId} ${task.sectionId}`} {...{ block, task, books }} />
          ))}
        </CardRow>
      )}
      <LearningAsyncView provider={squareBookListProvider}>
        {(books) => (
          <CardRow title={texts.topics} gap={16} data-testid="今日精选专题区">
            {books.map((book, at) => (
              <TopicCard
                key={book.id}
                books={at === 0 && books.length >= 3 ? books.slice(0, 3) : [book]}
                onTap={() => openTextbooks(books, at)}
              />
            ))}
          </CardRow>
        )}
      </LearningAsyncView>
      <section className={styles.padded}>
        <h3 className={styles.title}>{texts.plan}</h3>
        <div className={styles.plan}>
          {blocks.map((block) => (
            <GroupedSection key={block.notebookId} title={block.title}>
              {block.tasks.map((task) => (
                <TaskRow key={task.sectionId} {...{ block, task }} />
              ))}
            </GroupedSection>
          ))}
          <LearningAsyncView provider={notebookShelfListProvider}>
            {(notebooks) =>
              notebooks
                .filter(isBeingPrepared)
                .map((notebook) => <PreparingCard key={notebook.id} notebook={notebook} />)
            }
          </LearningAsyncView>
        </div>
      </section>
      <LearningAsyncView provider={squareBookListProvider}>
        {(books) => (
          <CardRow title={texts.explore} gap={22} data-testid="今日探索书封区">
            {books.map((book, at) => (
              <BookTile key={book.id} book={book} onTap={() => openTextbooks(books, at)} />
            ))}
          </CardRow>
        )}
      </LearningAsyncView>
    </>
  )
}

interface TaskRowProps {
  readonly block: DailyFlowBlock
  readonly task: DailyTask
}

function TaskRow({ block, task }: TaskRowProps) {
  const isReview = task.action.tag === 'review'
  return (
    <GroupedSectionRow
      title={task.title}
      subtitle={useTexts().learningHome.today.rowKinds[task.action.tag]}
      icon={isReview ? RefreshCw : CircleIcon}
      {...(isReview && { iconColour: 'light-dark(#d64d34, #ee755b)' })}
      onTap={() => void openSection(placeOfTask(block.notebookId, task))}
      data-testid={`today-task-${task.sectionId}`}
    />
  )
}

/** One without any material has nothing to prepare. */
function isBeingPrepared({ preparation, materialCount }: NotebookSummary): boolean {
  return preparation.tag !== 'ready' && materialCount > 0
}

function PreparingCard({ notebook }: { readonly notebook: NotebookSummary }) {
  const { id, title, preparation } = notebook
  const { today, preparation: states } = useTexts().learningHome
  return (
    <PressableBox
      className={styles.card}
      borderRadius={22}
      onTap={() => void showPreparation(id)}
      data-testid={`preparing-${id}`}
    >
      <LearningPageHeader
        title={title}
        subtitle={preparation.tag === 'running' ? today.preparing : states[preparation.tag]}
      />
    </PressableBox>
  )
}
