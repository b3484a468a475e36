import assert from 'node:assert/strict'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { test } from 'node:test'
import { clearBrowserData } from '../../protocol/history.ts'
import { confirmLostData, getStorageReport } from '../../protocol/lost_data.ts'
import { clearLocalData } from '../../protocol/runtime.ts'
import { Handle, operation } from '../../protocol/wire/wire.ts'
import { getWorkspaceGraph } from '../../protocol/workspace/record_operations.ts'
import { Database } from '../runtime/database.ts'
import { openStorage, type RescueReport } from '../runtime/storage.ts'
import { testCore } from '../runtime/test_core.ts'
import { readLostData } from './lost_data.ts'
import { copyOfDamaged, markDamaged } from './rescue_database.ts'
import { readNotedPlaces } from './tree_places.ts'

const tables = [
  'browser_window',
  'tab',
  'navigation_entry',
  'tab_thumbnail',
  'visit',
  'site_setting',
] as const

function newPath(): string {
  return join(mkdtempSync(join(tmpdir(), 'rescue-')), 'vexlan.sqlite')
}

/** Tables that need several pages, and pictures that need several each. */
function fill(db: Database): void {
  db.transaction(() => {
    db.run("INSERT INTO browser_window (type, name) VALUES ('normal', 'News')")
    for (let id = 1; id <= 200; id++) {
      db.run(
        `INSERT INTO tab (id, window_id, position, opener_id, created_at_ms, last_active_at_ms, history_index, thumbnail_at_ms, page_state_meta)
          VALUES (?, 1, ?, NULL, 1, 1, 1, NULL, NULL)`,
        id,
        id,
      )
      if (id % 40 === 0)
        db.run('INSERT INTO tab_thumbnail (tab_id, image) VALUES (?, ?)', id, new Uint8Array(9000))
      const visit = [`https://site-${id}.example/visited`, `Site ${id}`, id]
      db.run('INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)', ...visit)
      db.run("INSERT INTO site_setting (origin, camera) VALUES (?, 'allow')", `https://site-${id}.example`)
    }
    // No page holds all addresses of a tab, which would go with them.
    for (const index of [0, 1])
      for (let id = 1; id <= 200; id++) {
        const sql =
          'INSERT INTO navigation_entry (tab_id, history_index, url, visited_at_ms) VALUES (?, ?, ?, 1)'
        db.run(sql, id, index, `https://site-${id}.example/${index}`)
      }
  })
}

function count(db: Database): Record<string, number> {
  const rowsOf = (table: string) => db.get<{ rows: number }>(`SELECT count(*) AS rows FROM ${table}`)?.rows
  return Object.fromEntries(tables.map((table) => [table, rowsOf(table) ?? 0]))
}

function openFilled() {
  const path = newPath()
  const { database } = openStorage(path)
  fill(database)
  return { path, database, whole: count(database) }
}

interface Page {
  readonly name: string
  readonly pageno: number
  readonly pagetype: 'leaf' | 'internal'
  readonly ncell: number
}

function rowsOn({ name, pagetype, ncell }: Page): number {
  // Their rows are made anew from those that refer to them, or from an index.
  if (name === 'tab' || name === 'browser_window' || name === 'visit') return 0
  // The inner pages of other tables only lead to rows.
  return pagetype === 'leaf' || name === 'site_setting' ? ncell : 0
}

/** A copy of it in which these pages are junk. */
function openDamaged(path: string, pages: readonly number[]): Database {
  const damaged = newPath()
  const bytes = readFileSync(path)
  for (const page of pages) {
    for (let at = (page - 1) * 4096; at < page * 4096; at++) bytes[at] = ~(bytes[at] as number)
  }
  writeFileSync(damaged, bytes)
  writeFileSync(`${damaged}-places`, readFileSync(`${path}-places`))
  // SQLite itself may find out much later.
  markDamaged(damaged)
  return openStorage(damaged).database
}

test('a damaged page costs the rows on it, and nothing else', () => {
  const { path, database, whole } = openFilled()
  const pages = database.all<Page>(
    `SELECT name, max(pageno) AS pageno, pagetype, ncell FROM dbstat
      WHERE pagetype <> 'overflow' GROUP BY name, pagetype`,
  )
  database.close()

  for (const page of pages) {
    const saved = openDamaged(path, [page.pageno])
    const { name } = page
    const expected = name in whole ? { ...whole, [name]: (whole[name] as number) - rowsOn(page) } : whole
    assert.deepEqual(count(saved), expected, `${name} ${page.pagetype}`)
    if (name === 'visit') assert.equal(saved.get("SELECT 1 FROM visit WHERE title = ''"), undefined)
    assert.equal(saved.get<{ integrity_check: string }>('PRAGMA integrity_check')?.integrity_check, 'ok')
    saved.close()
  }
})

test('where several pages are damaged, no row turns up in another table', () => {
  const { path, database } = openFilled()
  database.run("INSERT INTO visit_removal (from_ms, until_ms, state) VALUES (1, 2, 'unsent')")
  const roots = database.all<{ rootpage: number }>('SELECT rootpage FROM sqlite_schema WHERE rootpage > 1')
  // A title may be lost with the page of the addresses.
  const read = (db: Database, table: string) =>
    db.all<object>(`SELECT * FROM ${table}`).map((row) => JSON.stringify(row).replace(/"Site \d+"/, '""'))
  const kept = ['visit', 'visit_removal', 'site_setting', 'preference', 'site_page_icon', 'navigation_entry']
  const before = new Map(kept.map((table) => [table, new Set(read(database, table))]))
  const visitLeaf = database.get<{ pageno: number }>(
    "SELECT min(pageno) AS pageno FROM dbstat WHERE name = 'visit' AND pagetype = 'leaf'",
  )?.pageno as number
  database.close()

  const addresses = readNotedPlaces(path)?.roots.visited_address as number
  const firstPages = Array.from({ length: 16 }, (_, index) => index + 2)
  for (const pages of [[addresses, visitLeaf], firstPages, roots.map(({ rootpage }) => rootpage)]) {
    const saved = openDamaged(path, pages)
    for (const [table, rows] of before) {
      const invented = read(saved, table).filter((row) => !rows.has(row))
      assert.deepEqual(invented, [], `${table}, pages ${pages}`)
    }
    // With all the others, nobody knows any more whose pages these are.
    const areVisitsKnown = pages.length < roots.length
    assert.equal(read(saved, 'visit').length > 0, areVisitsKnown, `pages ${pages}`)
    assert.equal(readLostData(saved).lost.includes('history'), false)
    assert.equal(readLostData(saved).gone.includes('history'), !areVisitsKnown)
    saved.close()
  }
})

test('where the page that led to all others is damaged, the person hears of another one that is gone', () => {
  const { path, database } = openFilled()
  const [root = 0, leaf = 0] = database
    .all<Page>("SELECT pageno FROM dbstat WHERE name = 'navigation_entry' ORDER BY path")
    .map(({ pageno }) => pageno)
  database.close()
  for (const [pages, told] of [
    [[root], []],
    [[root, leaf], ['tabs']],
  ] as const) {
    const saved = openDamaged(path, pages)
    assert.deepEqual(readLostData(saved).lost, told)
    saved.close()
  }
})

test('of a file that was cut, what is left comes back; of one without its log, the person hears', () => {
  const { path, database, whole } = openFilled()
  database.close()
  truncateSync(path, Math.floor(statSync(path).size * 0.9))
  const cut = openStorage(path).database
  const { lost, gone } = readLostData(cut)
  assert.deepEqual([lost, gone], [['history', 'settings'], ['tabs']])
  assert.equal((count(cut).visit as number) > (whole.visit as number) / 2, true)
  cut.close()
  assert.ok(copyOfDamaged(path))

  // As a database is before the first part of its log has gone into it.
  writeFileSync(path, '')
  const emptied = openStorage(path).database
  assert.deepEqual(readLostData(emptied).gone, ['history', 'bookmarks', 'settings'])
  emptied.close()
})

test('of a database whose file is gone, what stands in its log comes back, and the log is kept', () => {
  const { path, database, whole } = openFilled()
  const left = newPath()
  for (const end of ['-wal', '-places']) copyFileSync(path + end, left + end)
  database.close()
  const saved = openStorage(left).database
  assert.deepEqual(count(saved), whole)
  saved.close()
  assert.ok(existsSync(`${copyOfDamaged(left)}-wal`))
})

test('a bookmark whose address is half gone is not taken for a whole one, and the person hears of it', () => {
  const path = newPath()
  const { database } = openStorage(path)
  const bookmarks = (db: Database) =>
    db.all<{ url: string }>('SELECT url FROM bookmark_node WHERE url IS NOT NULL')
  const [first, ...others] = bookmarks(database)
  database.close()
  const good = readFileSync(path)
  for (const [byte, isMarked] of [
    [0, false],
    [0xff, true],
  ] as const) {
    const bytes = Buffer.from(good)
    const { url = '' } = first ?? {}
    for (let at = good.indexOf(url); at >= 0; at = good.indexOf(url, at + 1))
      bytes.fill(byte, at + 12, at + url.length)
    writeFileSync(path, bytes)
    if (isMarked) markDamaged(path)
    const saved = openStorage(path).database
    assert.deepEqual([bookmarks(saved), readLostData(saved).lost], [others, ['bookmarks']])
    saved.close()
    assert.ok(copyOfDamaged(path))
  }
})

test('nobody hears of a loss where there was nothing to lose', () => {
  const { path, database } = openFilled()
  const roots = database.all<{ name: string; rootpage: number }>(
    "SELECT name, rootpage FROM sqlite_schema WHERE tbl_name GLOB 'user_script*' OR tbl_name GLOB 'extension*'",
  )
  const [window = 0] = database
    .all<Page>("SELECT pageno FROM dbstat WHERE name = 'browser_window'")
    .map(({ pageno }) => pageno)
  database.close()
  const saved = openDamaged(path, [...roots.map(({ rootpage }) => rootpage), window])
  assert.deepEqual(readLostData(saved), { lost: [], gone: [] })
  saved.close()
})

test('what was deleted right before a crash is not called lost', () => {
  const path = newPath()
  const first = openStorage(path).database
  fill(first)
  first.close()
  const { database } = openStorage(path)
  database.run('DELETE FROM visit')
  database.emptyLog()
  const crashed = newPath()
  for (const end of ['', '-wal', '-places']) copyFileSync(path + end, crashed + end)
  database.close()
  const next = openStorage(crashed)
  assert.deepEqual([next.isRescued, readLostData(next.database).gone], [false, []])
  next.database.close()
})

test('a history that comes back from what else knows it is not called lost', () => {
  const path = newPath()
  const { database } = openStorage(path)
  for (let id = 1000; id < 1500; id++)
    database.run('INSERT INTO visit (url, visited_at_ms) VALUES (?, 1)', `https://site.example/${id}`)
  const leaves = (name: string) =>
    database
      .all<Page>("SELECT pageno FROM dbstat WHERE name = ? AND pagetype = 'leaf' ORDER BY path", name)
      .map(({ pageno }) => pageno)
  const [first = 0] = leaves('visit')
  const other = leaves('visit_by_url').at(-1) ?? 0
  const pages = [first, other, ...leaves('visit_by_time')]
  database.close()
  const saved = openDamaged(path, pages)
  assert.deepEqual([count(saved).visit, readLostData(saved)], [500, { lost: [], gone: [] }])
  saved.close()
})

test('no copy stays of a file from which nothing is missing, and an earlier one is kept', () => {
  const path = newPath()
  openStorage(path).database.close()
  markDamaged(path)
  let isAnnounced = false
  const { database, isRescued } = openStorage(path, {
    onRescue() {
      isAnnounced = true
    },
  })
  database.close()
  assert.deepEqual([isAnnounced, isRescued, copyOfDamaged(path)], [true, true, undefined])

  const copy = path.replace('.sqlite', '-damaged.sqlite')
  writeFileSync(copy, 'earlier')
  markDamaged(path)
  openStorage(path).database.close()
  assert.equal(readFileSync(copy, 'utf8'), 'earlier')
})

test('saving that was interrupted goes on with the next start, and the old log never meets the new file', () => {
  const path = newPath()
  openStorage(path).database.close()
  const good = readFileSync(path)
  for (const left of [['', '-wal'], ['-wal'], []]) {
    for (const end of left) writeFileSync(path + end, 'damaged')
    writeFileSync(`${path}-saved`, good)
    openStorage(path).database.close()
    assert.deepEqual([existsSync(`${path}-saved`), existsSync(`${path}-wal`)], [false, false])
    rmSync(path)
  }
})

test('a few damaged bytes cost the rows that they stand in', () => {
  const { path, database, whole } = openFilled()
  const leaf = database.get<{ pageno: number }>(
    "SELECT min(pageno) AS pageno FROM dbstat WHERE name = 'navigation_entry' AND pagetype = 'leaf'",
  )?.pageno as number
  database.close()
  const good = readFileSync(path)
  const page = (leaf - 1) * 4096
  const row = page + good.readUInt16BE(page + 8)
  // The row begins with its length and its number, the length of its header and the type of each column.
  for (const [what, at, value] of [
    ['a row of no values', 2, 1],
    ['a row longer than its page', 0, 0xff],
    ['a tab that is NULL', 4, 0],
    ['an index of a kind that is none', 5, 10],
  ] as const) {
    const bytes = Buffer.from(good)
    bytes[row + at] = value
    writeFileSync(path, bytes)
    markDamaged(path)
    const saved = openStorage(path).database
    assert.deepEqual(count(saved), { ...whole, navigation_entry: 399 }, what)
    assert.deepEqual(readLostData(saved).lost, ['tabs'], what)
    saved.close()
  }
})

test('a number that nobody can read costs its row', async () => {
  const { path, database, whole } = openFilled()
  database.run('UPDATE navigation_entry SET visited_at_ms = ? WHERE id = 7', 2n ** 60n)
  database.run('UPDATE site_setting SET desktop = ? WHERE origin = ?', 2n ** 60n, 'https://site-7.example')
  database.close()

  const { call, core, open } = testCore(dirname(path))
  await open()
  const workspace = Handle.standing('BrowserWorkspace')
  const { tabs } = await call(getWorkspaceGraph, { workspace, since: 0, frontOnly: false })
  assert.equal(tabs.length, 200)
  core.close()
  const saved = openStorage(path).database
  assert.deepEqual(count(saved), { ...whole, navigation_entry: 399, site_setting: 199 })
  saved.close()
})

/** The first row of the table gets a text where a number stood, or a blob where a text did. */
function spoilType(path: string, table: string, column: string): void {
  const db = new Database(path)
  const { pageno = 0 } =
    db.get<{ pageno: number }>(
      "SELECT min(pageno) AS pageno FROM dbstat WHERE name = ? AND pagetype = 'leaf'",
      table,
    ) ?? {}
  const { cid = 0 } =
    db.get<{ cid: number }>('SELECT cid FROM pragma_table_info(?) WHERE name = ?', table, column) ?? {}
  db.close()
  const bytes = readFileSync(path)
  const page = (pageno - 1) * 4096
  let at = page + bytes.readUInt16BE(page + 8)
  // The length of the row and its number stand before the header.
  for (const _ of ['length', 'number']) while ((bytes[at++] as number) >= 0x80);
  const type = bytes[at + 1 + cid] as number
  const size = [0, 1, 2, 3, 4, 6, 8, 8, 0, 0][type]
  bytes[at + 1 + cid] = size === undefined ? type ^ 1 : 13 + size * 2
  writeFileSync(path, bytes)
}

test('a value of another type than its column costs its row, and no start', () => {
  const { path, database, whole } = openFilled()
  database.close()
  const good = readFileSync(path)
  for (const [table, column, left] of [
    ['sync_state', 'now', {}],
    ['sync_state', 'is_merging', {}],
    ['navigation_entry', 'tab_id', { navigation_entry: 399 }],
    ['navigation_entry', 'url', { navigation_entry: 399 }],
    ['bookmark_node', 'created_at_ms', {}],
  ] as const) {
    writeFileSync(path, good)
    spoilType(path, table, column)
    const { database: saved, isRescued } = openStorage(path)
    assert.deepEqual([count(saved), isRescued], [{ ...whole, ...left }, true], `${table}.${column}`)
    assert.ok(saved.get('SELECT 1 FROM sync_state'))
    saved.close()
    const next = openStorage(path)
    assert.equal(next.isRescued, false)
    next.database.close()
  }
})

test('a visit with such a value is found behind the start, and goes', async () => {
  const { path, database } = openFilled()
  database.close()
  spoilType(path, 'visit', 'visited_at_ms')
  const { core, open } = testCore(dirname(path))
  await open()
  const wrong = "SELECT id FROM visit NOT INDEXED WHERE typeof(visited_at_ms) <> 'integer'"
  assert.equal(core.db().all(wrong).length, 1)
  await core.checkData()
  assert.deepEqual([core.db().all(wrong), core.open?.isRescued], [[], true])
  const checking = core.checkData()
  core.close()
  await checking
})

test('damage that is found behind the start, with no room for what is left, is no secret', async () => {
  const { path, database } = openFilled()
  database.close()
  spoilType(path, 'visit', 'visited_at_ms')
  const { core, open } = testCore(dirname(path))
  await open()
  mkdirSync(`${path}-saving`)
  await assert.rejects(core.checkData())
  // So the thread has to end.
  assert.equal(core.open, undefined)
})

const readVisits = operation(999, 'readVisits')

test('damage met in the middle holds up the call, which is answered; then the core says what is lost', async () => {
  let hasMended = false
  const onMended = () => {
    hasMended = true
  }
  const reports: RescueReport[] = []
  const onRescued = (report: RescueReport) => void reports.push(report)
  const { call, core, open, dbPath, folder } = testCore(undefined, { onMended, onRescued })
  const runtime = await open()
  core.answer(readVisits, async () => void core.db().all('SELECT * FROM visit'))
  fill(core.db())
  const leaves = core
    .db()
    .all<Page>("SELECT pageno FROM dbstat WHERE name = 'visit' AND pagetype = 'leaf' ORDER BY path")
  core.close()
  const last = leaves.at(-1)?.pageno ?? 0
  const { visit_by_url = 0 } = readNotedPlaces(dbPath)?.roots ?? {}
  const bytes = readFileSync(dbPath)
  for (const page of [last, visit_by_url]) bytes.fill(0xff, (page - 1) * 4096, page * 4096)
  writeFileSync(dbPath, bytes)
  await open()
  assert.equal(hasMended, false)
  // The second has failed before the first is answered.
  await Promise.all([call(readVisits), call(readVisits)])
  assert.equal(hasMended, true)
  const { lost, gone, copyPath = '' } = await call(getStorageReport)
  assert.deepEqual([lost, gone, existsSync(copyPath)], [['history'], [], true])
  const [{ damage, savedRows, lost: tables } = {} as RescueReport] = reports
  assert.deepEqual([reports.length, damage, tables], [1, 'Error ERR_SQLITE_ERROR 11', ['visit']])
  assert.equal(
    savedRows?.visit,
    core.db().get<{ count: number }>('SELECT count(*) AS count FROM visit')?.count,
  )
  await call(confirmLostData)
  assert.deepEqual((await call(getStorageReport)).lost, [])
  const history = Handle.standing('BrowserHistory')
  await call(clearBrowserData, { history, timeRange: 'last_hour', categories: ['history'] })
  assert.deepEqual([existsSync(copyPath), (await call(getStorageReport)).copyPath], [false, undefined])
  await call(clearLocalData, { runtime, dbPath })
  assert.deepEqual(readdirSync(folder), [])
})

test('one flipped bit in how the tables are made, in the version or in the header costs nothing', () => {
  const { path, database, whole } = openFilled()
  database.close()
  const good = readFileSync(path)
  const notes = readFileSync(`${path}-places`)
  const schemaText = good.indexOf('last_active_at_ms')
  const version = good.readUInt32BE(60)
  for (const [what, at, value, isNoted] of [
    ['a column', schemaText, 'k', true],
    ['an older version', 63, version - 1, true],
    ['a much older version', 63, 13, false],
    ['a newer version', 63, version | 64, true],
    ['the same without its notes', 63, version | 64, false],
    ['the first bytes', 0, 0, false],
  ] as const) {
    const bytes = Buffer.from(good)
    bytes[at] = typeof value === 'string' ? value.charCodeAt(0) : value
    writeFileSync(path, bytes)
    if (isNoted) writeFileSync(`${path}-places`, notes)
    else rmSync(`${path}-places`)
    const { database: saved, isRescued } = openStorage(path)
    assert.deepEqual(
      [count(saved), isRescued, readLostData(saved)],
      [whole, true, { lost: [], gone: [] }],
      what,
    )
    saved.close()
  }
})

test('a page from an earlier time costs only what stood on it alone, and the person hears of that', () => {
  const path = newPath()
  const { database } = openStorage(path)
  database.close()
  const before = readFileSync(path)
  const later = openStorage(path).database
  fill(later)
  later.run("INSERT INTO preference (name, value) VALUES ('themeMode', '\"dark\"')")
  const whole = count(later)
  later.close()
  const notes = readFileSync(`${path}-places`)
  const good = readFileSync(path)
  const { roots = {} } = readNotedPlaces(path) ?? {}
  for (const [table, left, told] of [
    ['navigation_entry', {}, []],
    ['visit', {}, []],
    // Two stood on the page that led to the others.
    ['site_setting', { site_setting: 198 }, ['settings']],
    ['preference', {}, ['settings']],
  ] as const) {
    const at = ((roots[table] as number) - 1) * 4096
    const bytes = Buffer.from(good)
    before.copy(bytes, at, at, at + 4096)
    writeFileSync(path, bytes)
    writeFileSync(`${path}-places`, notes)
    const saved = openStorage(path).database
    assert.deepEqual([count(saved), readLostData(saved).lost], [{ ...whole, ...left }, told], table)
    saved.close()
  }
})

test('after a crash, chats come back whose first page is from a time without any, and the person hears of the rest', () => {
  const path = newPath()
  openStorage(path).database.close()
  const before = readFileSync(path)
  const notesBefore = readFileSync(`${path}-places`)
  const { database } = openStorage(path)
  const thread =
    'INSERT INTO agent_thread (id, target, agent_id, title, is_titled, is_listed, created_at_ms, updated_at_ms)'
  database.run(`${thread} VALUES ('a', '"global"', 'a', 'Sky', 1, 1, 1, 1)`)
  const view = JSON.stringify({
    union: 'AgentThreadItemView',
    tag: 'message',
    turnId: 'turn',
    role: 'user',
    content: 'Why is the sky blue? '.repeat(20),
  })
  for (let id = 1; id <= 50; id++)
    database.run(
      `INSERT INTO agent_item (id, thread_number, run_id, position, revision, view, tool_output)
        VALUES (?, 1, ?, ?, 1, ?, NULL)`,
      `item-${id}`,
      'run',
      id,
      view,
    )
  database.run("INSERT INTO preference (name, value) VALUES ('themeMode', '\"dark\"')")
  database.close()
  const good = readFileSync(path)
  const notes = readFileSync(`${path}-places`)
  const { roots = {} } = readNotedPlaces(path) ?? {}
  for (const [table, noted, items, told] of [
    ['agent_item', notes, 50, []],
    ['agent_item', notesBefore, 50, []],
    ['preference', notes, 50, ['settings']],
  ] as const) {
    const at = ((roots[table] as number) - 1) * 4096
    const bytes = Buffer.from(good)
    before.copy(bytes, at, at, at + 4096)
    writeFileSync(path, bytes)
    writeFileSync(`${path}-places`, noted)
    writeFileSync(`${path}-wal`, '')
    const saved = openStorage(path).database
    assert.deepEqual(
      [saved.all('SELECT id FROM agent_item').length, readLostData(saved).gone],
      [items, told],
      table,
    )
    saved.close()
  }
})

test('a record that nobody can read goes only when the file is kept, and the person hears of it', () => {
  const path = newPath()
  const { database } = openStorage(path)
  database.run(
    `INSERT INTO extension (position, id, version, key, folder, manifest, name, description, icon, enabled, private_browsing, permissions, origins)
      VALUES (NULL, 'one', '1', '', '', '{"name":5}', '', '', x'', 1, 0, '[]', '[]')`,
  )
  database.close()
  const saved = openStorage(path).database
  assert.deepEqual(readLostData(saved).gone, ['extensions'])
  const copy = new Database(copyOfDamaged(path) ?? '')
  assert.equal(copy.all('SELECT id FROM extension').length, 1)
  for (const each of [saved, copy]) each.close()
})
