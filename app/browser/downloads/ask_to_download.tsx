import { atom } from 'jotai'
import type { ReactNode } from 'react'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { pair } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { DownloadQuestion, DownloadsQuestion } from './download_question.tsx'

interface Origin {
  /** Of the web, or of an extension. */
  readonly page: object
  /** The same for all that has come of one click. */
  readonly wish: number
}

/** Questions wait their turn. */
let lastTurn: Promise<unknown> = Promise.resolve()

function inTurn<T>(ask: () => T | Promise<T>): Promise<T> {
  const answer = lastTurn.then(ask)
  lastTurn = answer.catch(() => {})
  return answer
}

/** A notice would cover what is asked. */
export async function afterQuestions(): Promise<void> {
  await lastTurn
}

async function show(title: string, question: ReactNode): Promise<boolean> {
  return (await showGlassSheet<boolean>(() => ({ title, children: question }))) === true
}

/**
 * Each question is about its own file, until the person declines one. All others of the same click are then one
 * question, however many there are; whoever declines that too hears no more of them.
 */
export async function askToDownload(request: DownloadStartRequest, origin: Origin): Promise<boolean> {
  const known = restOf(origin)
  if (known) return known.ask(request)
  const answer = Promise.withResolvers<boolean>()
  inTurn(async () => {
    const rest = restOf(origin)
    // Their question has a turn of its own: those behind this one may belong to them too.
    if (rest) return answer.resolve(rest.ask(request))
    const title = pair('要下载此文件吗？', 'Do you want to download this file?')
    const isWanted = await show(title, <DownloadQuestion request={request} />)
    if (!isWanted) rests.set(origin.page, new Rest(origin.wish))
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
  readonly #requests = atom<readonly DownloadStartRequest[]>([])
  #answer: Promise<boolean> | undefined
  #isDeclined = false

  constructor(wish: number) {
    this.wish = wish
  }

  ask(request: DownloadStartRequest): Promise<boolean> | boolean {
    if (this.#isDeclined) return false
    store.set(this.#requests, (known) => [...known, request])
    this.#answer ??= inTurn(async () => {
      const title = pair('此网页还有其他文件，要一并下载吗？', 'Download the other files of this page, too?')
      const isWanted = await show(title, <DownloadsQuestion requests={this.#requests} />)
      this.#isDeclined = !isWanted
      this.#answer = undefined
      store.set(this.#requests, [])
      return isWanted
    })
    return this.#answer
  }
}

const rests = new WeakMap<object, Rest>()
