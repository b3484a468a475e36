import {
  bool,
  enumeration,
  int64,
  list,
  optional,
  printedRecord,
  record,
  text,
  type ValueOf,
} from '../wire/wire.ts'
import { BrowserTab } from './tabs.ts'

export const BrowserWindowType = enumeration('BrowserWindowType', ['normal', 'private', 'agent'])
export type BrowserWindowType = ValueOf<typeof BrowserWindowType>

/** The browsing context: tabs move only between windows whose settings are equal. */
export const BrowserWindowSettings = record('BrowserWindowSettings', {
  settingText: text,
  incognito: bool,
  settingFlag: bool,
})
export type BrowserWindowSettings = ValueOf<typeof BrowserWindowSettings>

export const BrowserWindow = printedRecord('BrowserWindow', {
  id: text,
  /** Empty for a window that nobody named. */
  name: text,
  type: BrowserWindowType,
  sortIndex: int64,
  settings: BrowserWindowSettings,
  activeTabId: optional(text),
  tabIds: list(text),
})
export type BrowserWindow = ValueOf<typeof BrowserWindow>

/** Every window, the tabs that the other end does not know as they are, and the window in front. */
export const WorkspaceRecords = record('WorkspaceRecords', {
  /** What to ask with the next time. */
  revision: int64,
  windows: list(BrowserWindow),
  tabs: list(BrowserTab),
  currentWindowId: optional(text),
})
export type WorkspaceRecords = ValueOf<typeof WorkspaceRecords>
