import type { ActivityReport } from '../../protocol/activity.ts'
import type { DownloadWish } from '../../protocol/engine_downloads.ts'
import type { ExtensionQuestions } from '../../protocol/extension_runs.ts'
import type { PrivateContent } from '../../protocol/private_content.ts'
import { ToCoreMessage } from '../../protocol/transport.ts'
import { ByteReader } from '../../protocol/wire/wire.ts'
import { type Account, answerAccount } from '../account/account.ts'
import { answerAcquisition } from '../acquisition/acquisition.ts'
import { answerActivity } from '../activity/activity.ts'
import '../ai/assistants.ts'
import { Adaptations } from '../ai/adaptation/adaptations.ts'
import { AgentQuestions } from '../ai/agent/agent_questions.ts'
import { AgentTabs } from '../ai/agent/agent_tabs.ts'
import { FrontTab } from '../ai/agent/front_tab.ts'
import { answerProviders } from '../ai/providers/providers.ts'
import { AgentRunner } from '../ai/runner/runner.ts'
import { isPrivateThread, PrivateThreads } from '../ai/threads/private_threads.ts'
import { AgentThreads } from '../ai/threads/threads.ts'
import { answerTranslation } from '../ai/translation/translation.ts'
import { answerBookmarks } from '../bookmarks/bookmarks.ts'
import type { DownloadManager } from '../downloads/download_manager.ts'
import { answerDownloads } from '../downloads/downloads.ts'
import { answerExtensions } from '../extensions/extensions.ts'
import { answerFeatureGuides } from '../feature_guides/feature_guides.ts'
import { answerFeedback } from '../feedback/feedback.ts'
import { answerHistory } from '../history/history.ts'
import { answerLearning, type Learning } from '../learning/learning.ts'
import { answerOmnibox } from '../omnibox/omnibox.ts'
import { answerPreferences } from '../preferences/preferences.ts'
import { DamageError, damageForLog, isDamage } from '../rescue/damage.ts'
import { forgetCopyWithDeletions } from '../rescue/outlived_copy.ts'
import { markDamaged } from '../rescue/rescue_database.ts'
import { SiteIdentity } from '../site_identity/site_identity.ts'
import { answerSync, type Sync } from '../sync/sync.ts'
import type { RunningScripts } from '../userscripts/running_scripts.ts'
import { answerUserscripts } from '../userscripts/userscripts.ts'
import { KeptAnswers } from '../workspace/kept_answers.ts'
import { KeptSessions } from '../workspace/kept_sessions.ts'
import { WorkspaceStores } from '../workspace/stores.ts'
import { answerWorkspace } from '../workspace/workspace.ts'
import { Answers, type Reply } from './answers.ts'
import type { Database } from './database.ts'
import { CoreNotInitializedError, FaultList } from './faults.ts'
import { HandedFiles } from './handed_files.ts'
import { KeyVault } from './key_vault.ts'
import { HeldObjects } from './objects.ts'
import { answerRuntime } from './runtime.ts'
import { checkStorage, type OpenedStorage, openStorage, type RescueReport } from './storage.ts'

export interface FeedbackService {
  readonly address: string
  readonly name: string
  /** It runs on this computer, as a part of the browser. */
  readonly isHere?: boolean
}

export interface CoreOptions {
  /** Where the database lies. Outside it, the core touches only what the person has downloaded. */
  readonly supportFolder: string
  /** For files that are not whole yet. */
  readonly partFolder: string
  readonly tellHost: (wish: DownloadWish) => void
  /** For the receiver that the person has named, if there is one. */
  readonly report: (report: ActivityReport) => void
  readonly appVersion: string
  readonly buildNumber: string
  readonly send: (reply: Reply) => void
  /** Answers the path at which the window can read bytes or a file, without a call. */
  readonly offer: (content: PrivateContent) => string
  /** Secrets go where the system keeps them. Else they lie beside the database. */
  readonly usesSystemStore?: boolean
  /** Begins to save what a damaged database still holds. */
  readonly onRescue?: () => void
  /** Tells for the log what came of it. */
  readonly onRescued?: (report: RescueReport) => void
  /** Has done so in the middle of everything, and goes on. */
  readonly onMended?: () => void
  /** One server in the place of all search engines, each under a path of its name. */
  readonly searchOrigin?: string | undefined
  /** The name stays where the address is another one after each start. */
  readonly feedbackService?: FeedbackService | undefined
}

/** The core library: one database, and the operations that the families answer on it. */
export class Core {
  readonly options: CoreOptions
  readonly objects = new HeldObjects()
  readonly faults = new FaultList()
  readonly answers: Answers
  readonly vault: KeyVault
  readonly workspace: WorkspaceStores
  readonly sessions: KeptSessions
  readonly keptAnswers: KeptAnswers
  readonly sites: SiteIdentity
  /** For the host, which runs them. */
  readonly userScripts: RunningScripts
  readonly extensions: ExtensionQuestions
  readonly downloads: DownloadManager
  readonly account: Account
  readonly sync: Sync
  readonly privateThreads = new PrivateThreads()
  readonly threads: AgentThreads
  readonly runner: AgentRunner
  readonly learning: Learning
  readonly frontTab: FrontTab
  readonly agentTabs: AgentTabs
  readonly agentQuestions: AgentQuestions
  readonly adaptations: Adaptations
  /** What the host has handed over, until it is stored. */
  readonly handed = new HandedFiles()
  /** Set while the runtime is initialised. */
  open: (OpenedStorage & { readonly dbPath: string; readonly userUuid: string }) | undefined

  constructor(options: CoreOptions) {
    this.options = options
    this.answers = new Answers(this.faults, options.send, (error) => this.#mendAfter(error))
    this.vault = new KeyVault(options.supportFolder, { usesSystemStore: options.usesSystemStore ?? false })
    this.workspace = new WorkspaceStores(this.db)
    this.sessions = new KeptSessions(this.workspace)
    this.keptAnswers = new KeptAnswers(this.workspace)
    this.sites = new SiteIdentity(this)
    answerRuntime(this)
    answerPreferences(this)
    this.userScripts = answerUserscripts(this)
    this.extensions = answerExtensions(this)
    answerWorkspace(this)
    answerOmnibox(this)
    answerBookmarks(this)
    answerHistory(this)
    this.account = answerAccount(this)
    this.sync = answerSync(this)
    answerFeedback(this)
    this.downloads = answerDownloads(this)
    this.frontTab = new FrontTab(this)
    this.agentTabs = new AgentTabs(this)
    this.agentQuestions = new AgentQuestions(this)
    this.threads = new AgentThreads(this)
    const choiceOf = answerProviders(this)
    this.runner = new AgentRunner(this, choiceOf)
    this.adaptations = new Adaptations(this, this.userScripts.store)
    this.userScripts.runsIn = this.adaptations.runsIn
    this.learning = answerLearning(this, choiceOf)
    answerTranslation(this, choiceOf)
    answerAcquisition(this)
    answerActivity(this)
    answerFeatureGuides(this)
    forgetCopyWithDeletions(this)
  }

  get answer(): Answers['answer'] {
    return this.answers.answer
  }

  get answerStream(): Answers['answerStream'] {
    return this.answers.answerStream
  }

  readonly db = (): Database => {
    if (!this.open) throw new CoreNotInitializedError()
    return this.open.database
  }

  /** Where a conversation is kept. */
  readonly threadDb = (thread: number): Database =>
    isPrivateThread(thread) ? this.privateThreads.db() : this.db()

  #mendAfter(error: unknown): 'ask again' | undefined {
    if (isDamage(error)) return this.#rescue(error)
    try {
      return this.open?.mendAfter(error) ? 'ask again' : undefined
    } catch (found) {
      return isDamage(found) ? this.#rescue(found) : undefined
    }
  }

  /** Puts all that can be read into a new database, and goes on with that one. Once is enough. */
  #rescue(damage: unknown): 'ask again' | undefined {
    if (!this.open) return undefined
    // Whoever has failed may have begun before it.
    if (this.open.isRescued) return 'ask again'
    const { database, ...where } = this.open
    markDamaged(where.dbPath, damageForLog(damage))
    // Where there is no room for the new one, the thread ends with what is thrown, and its next start gives the reason.
    this.open = undefined
    database.close()
    this.open = { ...where, ...openStorage(where.dbPath, this.options) }
    this.options.onMended?.()
    return 'ask again'
  }

  /** Behind the start, which looks at no long table. Fails only when what is left can't be saved. */
  async checkData(): Promise<void> {
    if (!this.open) return
    const { database, dbPath } = this.open
    const found = await checkStorage(database, dbPath).then(
      (isWhole) => (isWhole ? undefined : new DamageError('a page or an index is not whole')),
      (error: unknown) => error,
    )
    if (found === undefined || this.open?.database !== database) return
    if (!this.#mendAfter(found)) this.faults.record(found, { kind: 'error', operation: 'checkData' })
  }

  /** Work that nobody waits for: what goes wrong with it, the window fetches behind another answer. */
  runLater(operation: string, delayMs: number, work: () => Promise<void>): void {
    const run = () => {
      if (this.open) work().catch((error) => this.faults.record(error, { kind: 'error', operation }))
    }
    setTimeout(run, delayMs).unref()
  }

  receive(message: Uint8Array): void {
    for (const part of ToCoreMessage.read(new ByteReader(message))) {
      switch (part.tag) {
        case 'call':
          void this.answers.call(part)
          break
        case 'closePort':
          this.answers.closePort(part.port)
          break
        case 'releaseHandle':
          this.objects.release(part.pointer)
          break
        case 'windowOpened':
          this.answers.closeAllPorts()
          this.objects.releaseAll()
          this.account.flow.windowOpened()
          break
      }
    }
  }

  close(): void {
    this.sites.close()
    this.sync.runs.cancel()
    this.account.session.close()
    this.downloads.close()
    this.runner.close()
    this.learning.close()
    this.threads.close()
    this.answers.closeAllPorts()
    this.objects.releaseAll()
    this.workspace.close()
    this.open?.database.close()
    this.open = undefined
  }
}
