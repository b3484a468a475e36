import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { newOpeningAddress } from '../protocol/opening_address.ts'
import type { ServiceAddresses } from '../protocol/services.ts'
import {
  firstViewId,
  lettersId,
  pageLayerId,
  type StartRecord,
  startRecordId,
} from '../protocol/start_record.ts'
import type { ReceiverName } from '../protocol/telemetry.ts'
import { titleBarColours, titleBarMedia } from '../protocol/title_bar.ts'
import type { CoreThread } from './core_thread.ts'
import type { SupportFiles } from './support_files.ts'
import { inTime } from './time_limit.ts'
import { mayHaveButtonsOnLeft } from './window_buttons.ts'

/** How long the first frame may wait for the core to say which theme it is. */
const patienceMs = 500

export interface FirstDocumentOptions {
  /** Where the window's files lie. */
  readonly folder: string
  readonly appVersion: string
  readonly buildNumber: string
  readonly supportFolder: string
  readonly services: ServiceAddresses
  readonly receivers: readonly ReceiverName[]
  readonly skipsIntroductions: boolean
  readonly files: SupportFiles
  readonly core: CoreThread
  /** Its files have been built since the core has begun. */
  readonly isWindowNew: boolean | undefined
  /** What somebody has started the browser for. */
  readonly wantedUrl: string | undefined
  /** Whether views can begin: one that nobody hears of shows an error of the engine's for seconds. */
  readonly isWatched: () => boolean
}

interface HowToBegin {
  readonly isCalm: boolean
  /** Nobody but this person reads it. */
  readonly isPrivate: boolean
}

/** The window's document with all that its first frame depends on inside, so that nothing flashes up. */
export function firstDocument(options: FirstDocumentOptions): (how: HowToBegin) => Promise<string> {
  const { folder, files, core, isWindowNew, wantedUrl, isWatched, ...identity } = options
  const buttonsOnLeft = mayHaveButtonsOnLeft(process.env)
  let isFirst = true
  return async ({ isCalm, isPrivate }) => {
    const [parts, texts, onboarding, { answers, frontUrl, ...look } = {}, hasButtonsOnLeft] =
      await Promise.all([
        readFile(join(folder, 'first_parts.json'), 'utf8'),
        files.readAllTexts(),
        files.read('onboarding_completion.json'),
        inTime(patienceMs, core.started),
        inTime(patienceMs, buttonsOnLeft),
      ])
    const { 'app_locale_preference.txt': language, 'glassStyle.txt': glassStyle } = texts
    // The answers are as old as the core: a window that is loaded anew, or has newer files, asks itself.
    const known = isFirst && isPrivate && !isWindowNew && answers ? { answers, texts } : undefined
    const firstUrl = isFirst && !isCalm ? (wantedUrl ?? frontUrl) : undefined
    const opensAddress = isFirst && wantedUrl !== undefined
    isFirst = false
    const { isRescuing } = core
    const record = {
      ...identity,
      isCalm,
      isRescuing,
      opensAddress,
      files: { language, onboarding, glassStyle },
      ...look,
      known,
    }
    const begunUrl = isWatched() ? firstUrl : undefined
    return page(record, JSON.parse(parts) as string[], hasButtonsOnLeft ?? false, begunUrl)
  }
}

/**
 * While the program is on its way, the engine looks up the fonts that its first frame needs. Not beside a page: its element
 * has everything laid out at once, and the program would be read only after that.
 */
const letters = `<p id="${lettersId}" aria-hidden="true" style="position:fixed;visibility:hidden;font-family:system-ui">${[
  400, 500, 600, 700,
]
  .map((weight) => `<span style="font-weight:${weight}">Aa 中</span>`)
  .join('')}</p>`

/**
 * All parts of the program are asked for together, the style behind them: while that is put in order, they are read on
 * other threads.
 */
function page(
  record: StartRecord,
  parts: readonly string[],
  hasButtonsOnLeft: boolean,
  firstUrl: string | undefined,
): string {
  const theme = record.themeMode === 'light' || record.themeMode === 'dark' ? record.themeMode : 'system'
  const titleBars = (['light', 'dark'] as const).map(
    (each) =>
      `<meta name="theme-color" content="${titleBarColours[each]}" media="${titleBarMedia(each, theme)}">\n`,
  )
  return `<!doctype html>
<html data-theme="${theme}"${hasButtonsOnLeft ? ' data-buttons-on-left' : ''}>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
${titleBars.join('')}<title>Vexlan</title>
<script defer src="/before_program.js"></script>
${parts.map(preload).join('')}<link rel="stylesheet" href="/main.css">
<script type="application/json" id="${startRecordId}">${JSON.stringify(record).replaceAll('<', '\\u003c')}</script>
<body>
<div id="root"></div>
<script type="module" src="/main.js"></script>
${firstUrl && /^https?:/i.test(firstUrl) ? firstView(firstUrl) : letters}`
}

function firstView(firstUrl: string): string {
  const address = newOpeningAddress(firstUrl)
  // As the window places its pages: one that is moved at its beginning may never learn its size.
  return `<div id="${pageLayerId}"><div style="display:none"><div><controlledframe id="${firstViewId}" partition="persist:default" src="${address}" data-address="${address}"></controlledframe></div></div></div>
`
}

function preload(part: string): string {
  const isProgram = part.endsWith('.js')
  return `<link ${isProgram ? 'rel="modulepreload"' : 'rel="preload" as="fetch" crossorigin'} href="/${part}">\n`
}
