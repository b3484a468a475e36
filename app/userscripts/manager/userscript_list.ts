import { atom } from 'jotai'
import { pageViewCommands } from '../../../protocol/page_views.ts'
import { allOpenTabs } from '../../browser/tabs/open_tabs.ts'
import { callHost } from '../../platform/host_channels.ts'
import { store } from '../../platform/store.ts'
import { hasPendingFormEdits } from '../runtime/form_edits.ts'
import type { UserScriptManifest } from '../runtime/user_script_records.ts'
import { type NewUserScript, userScriptRepository } from './userscript_repository.ts'

interface UserScriptList {
  /** None before the first reading, and after one that has failed. */
  readonly scripts?: readonly UserScriptManifest[] | undefined
  readonly error?: unknown
  /** While something of it is read or changed. */
  readonly isBusy: boolean
}

const list = atom<UserScriptList>({ isBusy: false })

/** The installed scripts in the core's order. Whoever shows them loads them first. */
export const userScriptListProvider = atom((get) => get(list))

let latestLoad = 0

export async function loadUserScripts(): Promise<void> {
  const load = ++latestLoad
  store.set(list, (known) => ({ ...known, isBusy: true }))
  let loaded: UserScriptList
  try {
    const scripts = await userScriptRepository.manifests()
    loaded = { scripts: scripts.filter(({ hidden }) => hidden !== true), isBusy: false }
  } catch (error) {
    loaded = { error, isBusy: false }
  }
  if (load === latestLoad) store.set(list, loaded)
}

/** However it ends, the list shows afterwards what the core has. */
async function change<T>(
  work: () => Promise<T>,
  concernsPages: (value: T) => boolean = () => true,
): Promise<T> {
  latestLoad++
  store.set(list, (known) => ({ ...known, isBusy: true }))
  try {
    const value = await work()
    if (concernsPages(value)) await refreshOpenPages()
    return value
  } finally {
    await loadUserScripts()
  }
}

export const installUserScript = (script: NewUserScript) => change(() => userScriptRepository.install(script))
export const removeUserScript = (scriptId: string) => change(() => userScriptRepository.remove(scriptId))
export const setUserScriptEnabled = (scriptId: string, enabled: boolean) =>
  change(() => userScriptRepository.setEnabled(scriptId, enabled))
export const updateUserScripts = () => change(userScriptRepository.update, ({ updated }) => updated > 0)

/** Those that other scripts run in than should. What somebody has typed there stays; that page follows by itself later. */
async function refreshOpenPages(): Promise<void> {
  const outdated = new Set(await callHost(pageViewCommands.viewsWithOutdatedScripts))
  await Promise.all(
    allOpenTabs().map(async ({ page }) => {
      if (!page || !outdated.has(page.id) || hasPendingFormEdits(page)) return
      if (!(await page.holdsChanges())) await page.reload()
    }),
  )
}
