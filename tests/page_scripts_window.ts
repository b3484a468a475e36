import type { ExtractionManner } from '../app/browser/reader/page_article.ts'
import { extractReadableArticle } from '../app/browser/reader/readability_bridge.ts'
import { nativeCoreService } from '../app/core_bridge/runtime/native_core_service.ts'
import { configureUserScriptRuntime, pageScriptEvents } from '../app/userscripts/runtime/configure_page.ts'
import { userScriptControllerState } from '../app/userscripts/runtime/controller_state.ts'
import { isWorkedIn } from '../app/userscripts/runtime/form_edits.ts'
import { installedSnapshot } from '../app/userscripts/runtime/injection_snapshot.ts'
import { type PagePluginCommand, runPagePluginCommand } from '../app/userscripts/runtime/plugin_commands.ts'
import { probePage } from '../app/userscripts/runtime/probe_page.ts'
import { ensureInjectionSnapshot } from '../app/userscripts/runtime/refresh_scripts.ts'
import { observeEdgeColors } from '../app/webview/edge_colors.ts'
import type { PageReports } from '../protocol/page_reports.ts'
import type { OpenPage, TestPages } from './page_window.ts'
import './page_window.ts'

/** The program of a window whose pages carry our scripts. It writes down what they report. */
declare const testPages: TestPages

const reports: (keyof PageReports)[] = [
  'pointer',
  'wheel',
  'key',
  'scroll',
  'overscroll',
  'leaving',
  'externalLink',
  'stateChanged',
  'contextMenu',
  'windowKey',
]

export interface ScriptedTestPage extends OpenPage {
  readonly said: (readonly [name: string, value: unknown, isMainFrame: boolean])[]
  command(command: PagePluginCommand): ReturnType<typeof runPagePluginCommand>
  probe(): Promise<string | undefined>
  /** Whether every script is known to have run in the document that is there. */
  isConfirmed(): boolean
  isWorkedIn(): boolean
  article(manner?: ExtractionManner): ReturnType<typeof extractReadableArticle>
}

async function pluginScripts(): Promise<string[]> {
  await nativeCoreService.ensureInitialized()
  await ensureInjectionSnapshot()
  return installedSnapshot().scripts.map(({ source }) => source)
}

async function open(): Promise<ScriptedTestPage> {
  await pluginScripts()
  const page = testPages.open({ initialUserScripts: installedSnapshot().scripts })
  Object.assign(page.answers, pageScriptEvents)
  const { view } = page
  const said: ScriptedTestPage['said'] = []
  configureUserScriptRuntime(view, ({ name, payload }) => said.push([name, payload, true]))
  for (const name of reports) {
    view.onPageMessage(name, (value, { isMainFrame }) => void said.push([name, value, isMainFrame]))
  }
  observeEdgeColors(view, (colors) => said.push(['edgeColors', colors, true]))
  return {
    ...page,
    said,
    command: (command) => runPagePluginCommand(view, command),
    probe: () => probePage(view),
    isConfirmed: () => userScriptControllerState(view).injectionConfirmed,
    isWorkedIn: () => isWorkedIn(view),
    article: (manner) => extractReadableArticle(view, { url: '', title: '' }, manner),
  }
}

const testScripts = { open, pluginScripts }
export type TestScripts = typeof testScripts
Object.assign(globalThis, { testScripts })
