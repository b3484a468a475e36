import { atom } from 'jotai'
import type { ReactNode } from 'react'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import { GlassPopupSheet, sheetLook, showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { PageHolder } from '../pages/prompts/page_holder.ts'
import { PagePatience } from '../pages/prompts/page_patience.ts'
import { PageQuestion } from '../pages/prompts/page_question.ts'
import { DownloadQuestion, DownloadsQuestion } from './download_question.tsx'

interface Origin {
  /** The page of the web, or of an extension, that wants the file. */
  readonly page: object
  /** The same for all that has come of one click. */
  readonly wish: number
  readonly place?: QuestionPlace | undefined
}

/** The page that a question lies over. Without one it lies over the whole window. */
export interface QuestionPlace {
  readonly holder: PageHolder
  readonly page: VexlanWebViewController
}

/** Questions of one place wait their turn. */
const lastTurns = new WeakMap<object, Promise<unknown>>()
const wholeWindow = {}

function inTurn<T>(place: QuestionPlace | undefined, ask: () => T | Promise<T>): Promise<T> {
  const key = place?.page ?? wholeWindow
  const answer = Promise.resolve(lastTurns.get(key)).then(ask)
  lastTurns.set(
    key,
    answer.catch(() => {}),
  )
  return answer
}

/** A notice would cover what is asked. */
export async function afterQuestions(place: QuestionPlace | undefined): Promise<void> {
  await lastTurns.get(place?.page ?? wholeWindow)
}

async function show(place: QuestionPlace | undefined, title: string, children: ReactNode): Promise<boolean> {
  const content = { title, children, pressOutsideToDismiss: false }
  if (!place) return (await showGlassSheet<boolean>(() => content, { holdsKeys: true })) === true
  const { holder, page } = place
  // The page may go on to another document meanwhile: the file is the person's all the same.
  const question = new PageQuestion(holder, page, {
    lifetime: holder.pageLifetime,
    patience: new PagePatience(),
  })
  const sheet = () => <GlassPopupSheet {...content} />
  return (await question.ask<boolean>(sheet, { ...sheetLook, onBack: undefined })) === true
}

/**
 * Each question is about its own file, until the person declines one. All others of the same click are then one
 * question, however many there are; whoever declines that too hears no more of them.
 */
export async function askToDownload(request: DownloadStartRequest, origin: Origin): Promise<boolean> {
  const known = restOf(origin)
  if (known) return known.ask(request)
  const answer = Promise.withResolvers<boolean>()
  inTurn(origin.place, async () => {
    const rest = restOf(origin)
    // Their question has a turn of its own: those behind this one may belong to them too.
    if (rest) return answer.resolve(rest.ask(request))
    const title = currentTranslations().browser.workspace.downloadPrompt
    const isWanted = await show(origin.place, title, <DownloadQuestion request={request} />)
    if (!isWanted) rests.set(origin.page, new Rest(origin))
    answer.resolve(isWanted)
  }).catch(answer.reject)
  return answer.promise
}

export function hasDeclined(origin: Origin): boolean {
  return restOf(origin) !== undefined
}

function restOf({ page, wish }: Origin): Rest | undefined {
  const rest = rests.get(page)
  return rest?.wish === wish ? rest : undefined
}

/** What a click has brought besides the file that was declined. */
class Rest {
  readonly wish: number
  readonly #place: QuestionPlace | undefined
  readonly #requests = atom<readonly DownloadStartRequest[]>([])
  #answer: Promise<boolean> | undefined
  #isDeclined = false

  constructor({ wish, place }: Origin) {
    this.wish = wish
    this.#place = place
  }

  ask(request: DownloadStartRequest): Promise<boolean> | boolean {
    if (this.#isDeclined) return false
    store.set(this.#requests, (known) => [...known, request])
    this.#answer ??= inTurn(this.#place, async () => {
      const title = pair('此网页还有其他文件，要一并下载吗？', 'Download the other files of this page, too?')
      const isWanted = await show(this.#place, title, <DownloadsQuestion requests={this.#requests} />)
      this.#isDeclined = !isWanted
      this.#answer = undefined
      store.set(this.#requests, [])
      return isWanted
    })
    return this.#answer
  }
}

const rests = new WeakMap<object, Rest>()
