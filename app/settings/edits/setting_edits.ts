import { type Atom, atom } from 'jotai'
import { storeBeforeClosing } from '../../platform/late_storage.ts'
import { store } from '../../platform/store.ts'
import { logError } from '../../telemetry/app_logger.ts'

interface SettingOptions<Value> {
  /** What is stored. */
  readonly stored: Atom<Value>
  readonly default: Value
  /** False when it could not be stored. */
  readonly write: (value: Value) => Promise<boolean>
}

/** A slider that moves writes once. */
const storeAfterMs = 200

interface Edit {
  readonly value: unknown
  readonly write: () => Promise<boolean>
}

/** What the person has changed and is not stored yet, by its setting, oldest first. */
const edits = atom<ReadonlyMap<object, Edit>>(new Map())

/**
 * A value that the settings show as changed at once and store a moment later, so that whoever tries things out writes
 * once. However the window goes, nothing is lost.
 */
export class EditedSetting<Value> {
  /** As the person sees it. */
  readonly provider: Atom<Value>
  readonly #options: SettingOptions<Value>

  constructor(options: SettingOptions<Value>) {
    this.#options = options
    this.provider = atom((get) => {
      const edit = get(edits).get(this)
      return edit ? (edit.value as Value) : get(options.stored)
    })
  }

  readonly set = (value: Value): void => {
    const { stored, write } = this.#options
    const changed = new Map(store.get(edits))
    changed.delete(this)
    // What is being stored now may be the very change that is taken back here.
    const isNews = storing !== undefined || value !== store.get(stored)
    if (isNews) changed.set(this, { value, write: () => write(value) })
    store.set(edits, changed)
    storeSoon()
  }

  readonly reset = (): void => this.set(this.#options.default)
}

storeBeforeClosing(storeEdits)

let timer: ReturnType<typeof setTimeout> | undefined
let storing: Promise<boolean> | undefined

function storeSoon(): void {
  clearTimeout(timer)
  timer = setTimeout(storeEdits, storeAfterMs)
}

/** Stores whatever is not stored yet, also what is changed meanwhile. False when something must be tried again. */
export function storeEdits(): Promise<boolean> {
  clearTimeout(timer)
  storing ??= storeAll().finally(() => {
    storing = undefined
  })
  return storing
}

async function storeAll(): Promise<boolean> {
  try {
    for (;;) {
      const [oldest] = store.get(edits)
      if (!oldest) return true
      const [setting, edit] = oldest
      if (!(await edit.write())) return false
      const left = new Map(store.get(edits))
      if (left.get(setting) === edit) left.delete(setting)
      store.set(edits, left)
    }
  } catch (error) {
    logError('browser_settings_persist_failed', error, 'BrowserSettingsPage')
    return false
  }
}
