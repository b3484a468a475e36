import assert from 'node:assert/strict'
import { test } from 'node:test'
import { AuthError } from '../errors.ts'
import { IconCandidate } from '../site_identity.ts'
import { bytes, list, optional, record, text, uint64, union } from '../wire/wire.ts'
import { BrowserTab, BrowserWebViewStateSnapshot } from './tabs.ts'
import { BrowserWindow } from './windows.ts'

const entry = { index: 0, url: 'https://a.test/', title: 'A', visitedAtMs: 3 }
const tab: BrowserTab = { id: '7', createdAtMs: 1, lastActiveAtMs: 2, navigationEntries: [entry] }
const snapshot: BrowserWebViewStateSnapshot = {
  tabId: '7',
  platform: 'android',
  schemaVersion: 1,
  stateKind: 'vexlan_webview_state',
  stateEncoding: 'raw_bytes',
  stateBytes: Uint8Array.of(1, 200),
  capturedAtMs: 4,
  persistAllowed: true,
}

test('tabs, windows and page states print as they are written in logs', () => {
  assert.equal(
    BrowserTab.print({ ...tab, persistentThumbnailMeta: { updatedAtMs: 5, persistAllowed: true } }),
    'BrowserTab(id: 7, createdAtMs: 1, lastActiveAtMs: 2, currentHistoryIndex: null, navigationEntries: ' +
      '[BrowserTabNavigationEntry(index: 0, url: https://a.test/, title: A, visitedAtMs: 3)], ' +
      'persistentThumbnailMeta: PersistentThumbnailMeta(updatedAtMs: 5, persistAllowed: true), ' +
      'persistentWebViewStateMeta: null)',
  )
  assert.match(BrowserWebViewStateSnapshot.print(snapshot), /stateBytes: \[1, 200\], sourceUrl: null/)
  const settings = { settingText: '', incognito: true, settingFlag: false }
  assert.match(
    BrowserWindow.print({ id: '1', name: '', type: 'private', sortIndex: 0, settings, tabIds: [] }),
    /^BrowserWindow\(id: 1, name: , type: BrowserWindowType\.private, .*activeTabId: null, tabIds: \[\]\)$/,
  )
})

test('tabs and page states are equal when all they hold is', () => {
  const other = { ...entry, index: 1 }
  assert.ok(BrowserTab.equal(tab, structuredClone(tab)))
  assert.ok(!BrowserTab.equal(tab, { ...tab, currentHistoryIndex: 0 }))
  const forth = { ...tab, navigationEntries: [entry, other] }
  assert.ok(!BrowserTab.equal(forth, { ...tab, navigationEntries: [other, entry] }))
  assert.ok(BrowserWebViewStateSnapshot.equal(snapshot, structuredClone(snapshot)))
  assert.ok(!BrowserWebViewStateSnapshot.equal(snapshot, { ...snapshot, stateBytes: Uint8Array.of(1, 201) }))
})

test('plain records compare their lists and bytes by identity, unions by content', () => {
  const icon: IconCandidate = {
    url: 'https://a.test/icon.png',
    kind: 'icon',
    colorScheme: 'any',
    isVector: false,
    isFallback: false,
  }
  assert.ok(IconCandidate.equal(icon, { ...icon }))
  assert.ok(!IconCandidate.equal(icon, { ...icon, sizes: '16x16' }))

  const Page = record('Page', { url: text, size: optional(uint64), icon: bytes, icons: list(IconCandidate) })
  const page = { url: 'https://a.test/', icon: Uint8Array.of(1), icons: [icon] }
  assert.ok(Page.equal(page, { ...page }))
  assert.ok(!Page.equal(page, { ...page, size: 0n }))
  assert.ok(!Page.equal(page, { ...page, icon: Uint8Array.of(1) }))
  assert.ok(!Page.equal(page, { ...page, icons: [icon] }))

  const Answer = union('Answer', { questions: { questions: list(list(text)) } })
  const questions = () => Answer.of.questions({ questions: [['one', 'two']] })
  assert.ok(Answer.equal(questions(), questions()))
  const serverError = (status: number) => AuthError.of.server({ status, message: 'Try later' })
  assert.ok(AuthError.equal(serverError(500), serverError(500)))
  assert.ok(!AuthError.equal(serverError(500), serverError(503)))
})
