import { atom } from 'jotai'
import { Check } from 'lucide-react'
import { pageViewCommands } from '../../../../protocol/page_views.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { store } from '../../../platform/store.ts'
import { hasPendingFormEdits, isWorkedIn } from '../../../userscripts/runtime/form_edits.ts'
import { displayName, type UserScriptManifest } from '../../../userscripts/runtime/user_script_records.ts'
import { allOpenTabs } from '../../tabs/open_tabs.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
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
  {
    concernsPages = () => true,
    doneText = () => undefined,
  }: {
    readonly concernsPages?: (value: T) => boolean
    readonly doneText?: (value: T) => string | undefined
  } = {},
): Promise<T> {
  latestLoad++
  store.set(list, (known) => ({ ...known, isBusy: true }))
  let value: T
  let sparedText: string | undefined
  try {
    value = await work()
    if (concernsPages(value)) sparedText = await reloadOutdatedPages()
  } finally {
    await loadUserScripts()
  }
  const told = [doneText(value), sparedText].filter((text) => text !== undefined)
  if (told.length > 0) showBrowserToast(Check, told.join(pair('。', '. ')))
  return value
}

export const installUserScript = (script: NewUserScript) =>
  change(() => userScriptRepository.install(script), {
    doneText(id) {
      const installed = store.get(list).scripts?.find((each) => each.id === id)
      if (script.scriptId !== undefined || !installed) return undefined
      return currentTranslations().browser.extensions.webStoreInstalled({ name: displayName(installed) })
    },
  })
export const removeUserScript = (scriptId: string) => change(() => userScriptRepository.remove(scriptId))
export const setUserScriptEnabled = (scriptId: string, enabled: boolean) =>
  change(() => userScriptRepository.setEnabled(scriptId, enabled))
export const updateUserScripts = () =>
  change(
    () => userScriptRepository.update(store.get(list).scripts?.map(({ pathLabel }) => pathLabel) ?? []),
    { concernsPages: ({ updated }) => updated > 0 },
  )

/** Another feature has changed a script: the list and the open pages follow. */
export const refreshScriptedPages = () => change(async () => {})

/**
 * Those that other scripts run in than should. What somebody has typed or done there stays, and that page follows when it
 * is loaded next. Whoever changes a script for the page in front wants to see it.
 */
async function reloadOutdatedPages(): Promise<string | undefined> {
  const outdated = new Set(await callHost(pageViewCommands.viewsWithOutdatedScripts))
  const areSpared = await Promise.all(
    allOpenTabs().map(async ({ id, page }) => {
      if (!page || !outdated.has(page.id)) return false
      const isLeftInUse = isWorkedIn(page) && store.get(activeTabIdProvider) !== id
      if (isLeftInUse || hasPendingFormEdits(page) || (await page.departure.holdsChanges())) return true
      await page.reload()
      return false
    }),
  )
  return areSpared.includes(true)
    ? pair('正在使用的网页需刷新后才会改变', 'Pages that you are using change only when you reload them')
    : undefined
}
