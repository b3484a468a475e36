import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { type LogEntry, LogFiles } from './log_files.ts'

const fullFile = 'x'.repeat(1_048_577)

function testFolder(context: TestContext): string {
  const folder = mkdtempSync(join(tmpdir(), 'vexlan-logs-'))
  context.after(() => rmSync(folder, { recursive: true }))
  return folder
}

function openLogFiles(context: TestContext, folder = testFolder(context)) {
  context.mock.timers.enable({ apis: ['setInterval', 'Date'], now: new Date(2026, 0, 31, 23, 59, 58, 7) })
  const files = new LogFiles(folder)
  files.open()
  context.after(files.close)
  const read = (name: string) => readFileSync(join(folder, name), 'utf8')
  const add = (file: LogEntry['file'], text: string, atOnce = false) => files.append([{ file, text, atOnce }])
  return { files, folder, read, add }
}

test('entries wait for the next flush of their file, or for one that is written at once', (context) => {
  const { read, add } = openLogFiles(context)
  add('info', 'first')
  add('error', 'second')
  assert.deepEqual([read('info/info.log'), read('error/error.log')], ['', ''])
  context.mock.timers.tick(500)
  assert.deepEqual([read('info/info.log'), read('error/error.log')], ['', 'second\n'])
  add('info', 'third', true)
  assert.equal(read('info/info.log'), 'first\nthird\n')
  add('info', 'fourth')
  context.mock.timers.tick(1500)
  assert.equal(read('info/info.log'), 'first\nthird\nfourth\n')
})

test('more than 2000 waiting entries are written', (context) => {
  const { read, add } = openLogFiles(context)
  for (let count = 1; count <= 2000; count++) add('events', '{}')
  assert.equal(read('events/events.jsonl'), '')
  add('events', '{}')
  assert.equal(read('events/events.jsonl'), '{}\n'.repeat(2001))
})

test('closing writes what waits, and the next start goes on in the same file', (context) => {
  const { files, read, add } = openLogFiles(context)
  add('info', 'before')
  files.close()
  files.open()
  add('info', 'after')
  files.flush()
  assert.equal(read('info/info.log'), 'before\nafter\n')
})

test('logs of a version that named pages are deleted once, and all logs when the person clears them', (context) => {
  const folder = testFolder(context)
  mkdirSync(join(folder, 'events'))
  writeFileSync(join(folder, 'events/events.jsonl'), 'https://a.example/\n')
  writeFileSync(join(folder, 'events/2026-01-01-10-00-00-000.log'), 'https://a.example/\n')
  const { files, read, add } = openLogFiles(context, folder)
  assert.deepEqual([readdirSync(join(folder, 'events')), read('events/events.jsonl')], [['events.jsonl'], ''])
  add('events', 'kept', true)
  files.close()
  files.open()
  assert.equal(read('events/events.jsonl'), 'kept\n')
  add('events', 'waiting')
  files.clear()
  add('events', 'later', true)
  assert.equal(read('events/events.jsonl'), 'later\n')
})

test('a file that has grown too large is put aside by the minute, under the local time', (context) => {
  const { folder, read, add } = openLogFiles(context)
  add('info', fullFile, true)
  context.mock.timers.tick(59_999)
  assert.deepEqual(readdirSync(join(folder, 'info')), ['info.log'])
  context.mock.timers.tick(1)
  add('info', 'fresh', true)
  assert.deepEqual(readdirSync(join(folder, 'info')).sort(), ['2026-02-01-00-00-58-007.log', 'info.log'])
  assert.equal(read('info/info.log'), 'fresh\n')
})

test('the files written longest ago go first, whatever their names say', (context) => {
  const folder = testFolder(context)
  const { files, add } = openLogFiles(context, folder)
  // The clock was set back between the second and the third.
  const names = ['2026-01-01-10', '2026-01-01-12', '2026-01-01-09'].map((hour) => `${hour}-00-00-000.log`)
  for (const [index, name] of [...names, 'notes.txt'].entries()) {
    const path = join(folder, 'events', name)
    writeFileSync(path, '')
    utimesSync(path, 1000 + index, 1000 + index)
  }
  add('events', fullFile)
  files.flush()
  assert.deepEqual(readdirSync(join(folder, 'events')).sort(), [
    names[2],
    names[1],
    '2026-01-31-23-59-58-007.log',
    'notes.txt',
  ])
})

test('log files that can’t be written refuse to open and take no entries', (context) => {
  const folder = testFolder(context)
  writeFileSync(join(folder, 'names_no_pages'), '')
  writeFileSync(join(folder, 'error'), 'in the way')
  const files = new LogFiles(folder)
  assert.throws(() => files.open(), { code: 'EEXIST' })
  files.append([{ file: 'events', text: '{}', atOnce: true }])
  assert.equal(readFileSync(join(folder, 'events/events.jsonl'), 'utf8'), '')
})
