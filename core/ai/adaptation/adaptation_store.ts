import { PluginError } from '../../../protocol/errors.ts'
import { fail } from '../../runtime/answers.ts'
import type { Database } from '../../runtime/database.ts'
import { digestOf, readScript } from '../../userscripts/read_script.ts'
import type { KnownScript, ScriptStore } from '../../userscripts/script_store.ts'
import { type AdaptationFiles, filesOfEdited, joinFiles, noFiles } from './adaptation_files.ts'

export interface AdaptationSession {
  readonly id: string
  readonly tab_id: string
  readonly host: string
  readonly page_url: string
  readonly thread_id: string | null
  readonly draft: number | null
  /** What the tab shows of it, as long as there is a draft. */
  readonly shows: 'saved' | 'draft' | 'original'
}

export interface AdaptationVersion extends AdaptationFiles {
  readonly number: number
  readonly before: number | null
  readonly run_id: string | null
}

export interface SavedAdaptation {
  readonly script: KnownScript
  readonly version: number
}

/** So long the draft of a tab that has closed is kept: it may come back. */
const keptMs = 30 * 24 * 60 * 60 * 1000

/** Drafts belong to a tab and a site, what is saved to the site. */
export class AdaptationStore {
  readonly #db: () => Database
  readonly #scripts: ScriptStore

  constructor(db: () => Database, scripts: ScriptStore) {
    this.#db = db
    this.#scripts = scripts
  }

  sessionOfTab(tabId: string, host: string): AdaptationSession | undefined {
    return this.#db().get('SELECT * FROM adaptation_session WHERE tab_id = ? AND host = ?', tabId, host)
  }

  sessionOfThread(threadId: string): AdaptationSession | undefined {
    return this.#db().get('SELECT * FROM adaptation_session WHERE thread_id = ?', threadId)
  }

  session(id: string): AdaptationSession {
    const found = this.#db().get<AdaptationSession>('SELECT * FROM adaptation_session WHERE id = ?', id)
    return found ?? fail(PluginError, PluginError.of.notFound({ field0: id }))
  }

  openSession(tabId: string, host: string, pageUrl: string): AdaptationSession {
    const db = this.#db()
    const now = Date.now()
    db.run(
      `DELETE FROM adaptation_session WHERE used_at_ms < ? AND tab_id NOT IN (SELECT CAST(id AS TEXT) FROM tab)`,
      now - keptMs,
    )
    db.run(
      `INSERT INTO adaptation_session (id, tab_id, host, page_url, shows, used_at_ms) VALUES (?, ?, ?, ?, 'saved', ?)
        ON CONFLICT (tab_id, host) DO UPDATE SET page_url = excluded.page_url, used_at_ms = excluded.used_at_ms`,
      crypto.randomUUID(),
      tabId,
      host,
      pageUrl,
      now,
    )
    return this.sessionOfTab(tabId, host) as AdaptationSession
  }

  change(
    { id }: AdaptationSession,
    { thread_id, draft, shows }: Partial<Pick<AdaptationSession, 'thread_id' | 'draft' | 'shows'>>,
  ): void {
    const db = this.#db()
    db.transaction(() => {
      if (thread_id !== undefined)
        db.run('UPDATE adaptation_session SET thread_id = ? WHERE id = ?', thread_id, id)
      if (draft !== undefined) db.run('UPDATE adaptation_session SET draft = ? WHERE id = ?', draft, id)
      if (shows !== undefined) db.run('UPDATE adaptation_session SET shows = ? WHERE id = ?', shows, id)
    })
  }

  removeSession({ id }: AdaptationSession): void {
    this.#db().run('DELETE FROM adaptation_session WHERE id = ?', id)
  }

  /** The person may have removed it from the list of scripts, or edited it there. */
  saved(host: string): SavedAdaptation | undefined {
    const db = this.#db()
    const row = db.get<{ script_id: string; version: number; digest: string }>(
      'SELECT script_id, version, digest FROM adaptation_site WHERE host = ?',
      host,
    )
    const script = row && this.#scripts.all().find(({ id }) => id === row.script_id)
    if (!script) return undefined
    const digest = digestOf(script.source)
    if (digest === row.digest) return { script, version: row.version }
    const version = db.transaction(() => {
      const { number } = this.#addVersion(host, filesOfEdited(script.source), row.version, null)
      db.run('UPDATE adaptation_site SET version = ?, digest = ? WHERE host = ?', number, digest, host)
      return number
    })
    return { script, version }
  }

  version(host: string, number: number): AdaptationVersion | undefined {
    return this.#db().get(
      'SELECT number, before, run_id, styles, code FROM adaptation_version WHERE host = ? AND number = ?',
      host,
      number,
    )
  }

  /** With a draft that is what the person has saved, there is none. */
  draft({ host, draft }: AdaptationSession): AdaptationVersion | undefined {
    if (draft === null || draft === this.saved(host)?.version) return undefined
    return this.version(host, draft)
  }

  /** What the next change begins with. */
  filesOf(session: AdaptationSession): AdaptationFiles {
    const saved = this.saved(session.host)
    return this.draft(session) ?? (saved && this.version(session.host, saved.version)) ?? noFiles
  }

  /** All that comes of one question is one version, which the person can take back. */
  write(session: AdaptationSession, runId: string, files: AdaptationFiles): AdaptationVersion {
    const db = this.#db()
    const { host } = session
    const current = this.draft(session)
    return db.transaction(() => {
      if (current?.run_id !== runId) {
        const before = current?.number ?? this.saved(host)?.version ?? null
        const added = this.#addVersion(host, files, before, runId)
        this.change(session, { draft: added.number })
        return added
      }
      db.run(
        'UPDATE adaptation_version SET styles = ?, code = ? WHERE host = ? AND number = ?',
        files.styles,
        files.code,
        host,
        current.number,
      )
      return { ...current, ...files }
    })
  }

  /** For every tab of the site, from now on. */
  save(session: AdaptationSession, { number, ...files }: AdaptationVersion): void {
    const { host } = session
    const source = joinFiles(host, number, files)
    const before = this.saved(host)?.script
    const id = this.#scripts.save(readScript(source), source, {
      id: before?.id,
      link: undefined,
      fetched: undefined,
      files: new Map(),
    })
    this.#scripts.setEnabled(id, true)
    this.#db().run(
      `INSERT INTO adaptation_site (host, script_id, version, digest) VALUES (?, ?, ?, ?) ON CONFLICT (host) DO UPDATE
        SET script_id = excluded.script_id, version = excluded.version, digest = excluded.digest`,
      host,
      id,
      number,
      digestOf(source),
    )
    this.change(session, { draft: null, shows: 'saved' })
  }

  savedScriptIds(): ReadonlySet<string> {
    const rows = this.#db().all<{ script_id: string }>('SELECT script_id FROM adaptation_site')
    return new Set(rows.map(({ script_id }) => script_id))
  }

  #addVersion(
    host: string,
    { styles, code }: AdaptationFiles,
    before: number | null,
    runId: string | null,
  ): AdaptationVersion {
    const db = this.#db()
    const last = db.get<{ last: number | null }>(
      'SELECT max(number) AS last FROM adaptation_version WHERE host = ?',
      host,
    )
    const number = (last?.last ?? 0) + 1
    db.run(
      'INSERT INTO adaptation_version (host, number, before, run_id, styles, code) VALUES (?, ?, ?, ?, ?, ?)',
      host,
      number,
      before,
      runId,
      styles,
      code,
    )
    return { number, before, run_id: runId, styles, code }
  }
}
