import { BookPlus, Check, CircleAlert } from 'lucide-react'
import { LearningError } from '../../../protocol/errors.ts'
import { learningFiles } from '../../../protocol/host_channels.ts'
import { pageHasChanged } from '../../../protocol/learning/notebooks.ts'
import type { PageArticle } from '../../browser/reader/page_article.ts'
import type { TabPresentation } from '../../browser/reader/presentation/presentation.ts'
import { declaredErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { throwFailure } from '../../core_bridge/runtime/repository_support.ts'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { callHost } from '../../platform/host_channels.ts'
import { StateError } from '../../platform/state_error.ts'
import { TimeLimitError } from '../../platform/time_limit.ts'
import { learningRepository } from '../learning_repository.ts'
import { markdownOf } from './article_markdown.ts'
import { endNotice, tell } from './notices.ts'
import { openNotebook } from './open_notebook.tsx'

const texts = () => currentTranslations().learningCollection

export type PageSource = Pick<TabPresentation, 'findFile' | 'extractText'>

interface TakenPage {
  /** Without the name of its site; empty where the page has none. A document has no article. */
  articleTitle(): Promise<string> | undefined
  readonly putInto: (notebookId: string) => Promise<void>
}

/**
 * Reads what is in front, a document as the file it is, a page as its article, and answers what puts it into a notebook:
 * the page may be another one by the time that somebody has chosen which.
 */
export function takePage({ findFile, extractText }: PageSource): TakenPage {
  const file = findFile?.()
  const article = findFile ? undefined : extractText?.()
  file?.catch(() => {})
  article?.catch(() => {})
  return {
    articleTitle: () => article?.then(({ title, url }) => (title === url ? '' : title)),
    putInto: (notebookId) => putInto(notebookId, file, article),
  }
}

type PageFile = ReturnType<NonNullable<PageSource['findFile']>>

async function putInto(
  notebookId: string,
  file: PageFile | undefined,
  article: Promise<PageArticle> | undefined,
): Promise<void> {
  tell(BookPlus, file ? currentTranslations().notebookDetail.flow.uploading : texts().extractingPage, {
    stays: true,
  })
  try {
    if (file) await addFile(notebookId, await file)
    else if (article && !(await addArticle(notebookId, await article))) return
  } catch (error) {
    await tellFailure(error)
    return
  }
  tell(Check, texts().addSourceSuccess, {
    action: {
      label: currentTranslations().notebookDetail.flow.openNotebook,
      onPressed: () => void openNotebook(notebookId),
      testId: 'open-notebook-of-page',
    },
  })
}

async function addFile(notebookId: string, file: Awaited<PageFile>): Promise<void> {
  const taken = file && (await callHost(learningFiles.takeOpen, file))
  if (!taken) throw new StateError(currentTranslations().errors.learning.unreadableSourceFile)
  const added = await learningRepository.uploadMaterials(notebookId, [taken.token])
  throwFailure(added)
  if (added.outcome === 'success' && added.value.refused[0]) throw added.value.refused[0].reason
}

/** Answers whether it is in. */
async function addArticle(notebookId: string, article: PageArticle): Promise<boolean> {
  const text = { title: article.title, address: article.url, markdown: markdownOf(article) }
  const added = await learningRepository.addText(notebookId, text)
  const problem = added.outcome === 'failure' ? declaredErrorOf(added.error) : undefined
  if (!LearningError.is(problem) || problem.tag !== 'conflict' || problem.field0 !== pageHasChanged) {
    throwFailure(added)
    return true
  }
  endNotice()
  const isMeant = await showGlassConfirmDialog(() => ({
    title: pair('更新这个网页？', 'Update this page?'),
    message: pair(
      '笔记本里是它以前的内容。内容有变化的关卡会重新开始，其余的进度保留。',
      'The notebook holds what it said before. Sections whose text has changed begin anew; the others keep your progress.',
    ),
    confirm: { label: pair('更新', 'Update'), testId: 'confirm-update-page' },
  }))
  if (isMeant) throwFailure(await learningRepository.addText(notebookId, { ...text, isUpdate: true }))
  return isMeant
}

async function tellFailure(error: unknown): Promise<void> {
  const known = declaredErrorOf(error)
  if (LearningError.is(known) && known.tag === 'conflict') tell(CircleAlert, texts().addSourceConflict)
  else {
    endNotice()
    const isStillLoading = error instanceof TimeLimitError
    const message = isStillLoading
      ? pair('页面尚未加载完成，请稍后再试。', 'The page is not ready yet. Try again once it has loaded.')
      : undefined
    await presentActionError(error, texts().addSourceFailed, message)
  }
}
