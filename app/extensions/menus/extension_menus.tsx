import { atom } from 'jotai'
import { Circle, CircleCheck, CircleDot, Puzzle, Settings } from 'lucide-react'
import type { ExtensionMenuItem, ExtensionMenus } from '../../../protocol/extension_menus.ts'
import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import type { PressedPlace } from '../../../protocol/page_reports.ts'
import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { allOpenTabs, findTab } from '../../browser/tabs/open_tabs.ts'
import { addTabPageService } from '../../browser/tabs/page_services.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import type { MenuEntry } from '../../design/menus/menu_entry.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { callHost, serveHost } from '../../platform/host_channels.ts'
import { store } from '../../platform/store.ts'
import { type EngineMenuClick, type EngineMenuEntry, menuPlaces } from '../../webview/engine_menu.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import { letIntoTab } from '../actions/run_action.ts'
import { tabFor } from '../api/tabs/tab_record.ts'
import { tellExtensions } from '../api/tell_extensions.ts'
import { showExtensionError } from '../extension_errors.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import { openExtensionsPage } from '../manager/open_manager.ts'
import { openOptionsPage } from '../pages/options_page.ts'
import { type ExtensionMenuContext, menuItemsFor } from './menu_items.ts'

const menus = atom<ExtensionMenus>({})

let isLoading = false
let isOutdated = false

/** An extension that adds a hundred entries tells of each. */
async function loadMenus(): Promise<void> {
  isOutdated = true
  if (isLoading) return
  isLoading = true
  try {
    while (isOutdated) {
      isOutdated = false
      store.set(menus, await callHost(extensionRuntime.menus))
    }
  } finally {
    isLoading = false
  }
  for (const tab of allOpenTabs())
    if (tab.page) {
      tellOfText(tab.page)
      offerInEngineMenu(tab, tab.page)
    }
}

const hasEntriesForText = () =>
  Object.values(store.get(menus)).some((items) =>
    items.some(({ contexts }) => contexts.some((each) => each === 'selection' || each === 'all')),
  )
let hasTold = false

/** A page leaves the menu of selected text to the engine until it hears of something for that. */
function tellOfText(page: VexlanWebViewController): void {
  const has = hasEntriesForText()
  if (!has && !hasTold) return
  hasTold = true
  page.askPage('entriesForText', has).catch(page.ignoreIfClosed)
}
addTabPageService((tab) => ({
  onPageCommitVisible(page) {
    tellOfText(page)
    offerInEngineMenu(tab, page)
  },
}))
serveHost(extensionRuntime.onMenusChanged, () => void loadMenus())
// Each change of what runs brings other entries.
store.sub(installedExtensionsProvider, () => void loadMenus())

/** On pictures, films and text fields the engine's own menu opens. */
function offerInEngineMenu(tab: BrowserTabRuntime, page: VexlanWebViewController): void {
  const pageUrl = shownUrl(tab.state)
  const known = store.get(menus)
  const offered = extensionsIn(tab).flatMap((extension) =>
    // The engine knows the selected text and the address of what is pressed.
    menuItemsFor(
      (known[extension.id] ?? []).map((item) => ({ ...item, targetUrlPatterns: [] })),
      { contexts: new Set(menuPlaces), pageUrl, selectionText: '%s' },
    ).flatMap((shown) => (shown ? [{ ...shown, extension, id: `${extension.id} ${shown.item.id}` }] : [])),
  )
  const entries = offered.map(({ id, item, label, extension }): EngineMenuEntry => {
    const { contexts, type, isChecked } = item
    const { targetUrlPatterns = [] } = known[extension.id]?.find((each) => each.id === item.id) ?? {}
    return {
      id,
      title: label.replaceAll('&', '&&'),
      contexts: menuPlaces.filter((place) => contexts.includes(place)),
      ...(type === 'normal' ? { type } : { type: 'checkbox', checked: isChecked }),
      ...(targetUrlPatterns.length > 0 && { targetURLPatterns: targetUrlPatterns }),
    }
  })
  const select = ({ menuItem, editable, mediaType, linkURL, srcURL, selectionText }: EngineMenuClick) => {
    const found = offered.find(({ id }) => id === menuItem.id)
    if (!found) return
    const context = {
      contexts: new Set<string>(),
      pageUrl: shownUrl(tab.state),
      linkUrl: linkURL || undefined,
      srcUrl: srcURL || undefined,
      selectionText,
      isEditable: editable,
      mediaType: mediaType || undefined,
    }
    click(found.extension, found.item, tab, context).catch(showExtensionError)
  }
  page.menu.offer('extensions', entries, select).catch(page.ignoreIfClosed)
}

const rowHeight = 44

/** What extensions offer for that place in the tab's page. */
export function entriesForPlace(tab: BrowserTabRuntime, place: PressedPlace): readonly MenuEntry[] {
  const { extra, type, selected } = place
  const isImage = type === 'IMAGE_TYPE' || type === 'SRC_IMAGE_ANCHOR_TYPE'
  const isLink = type === 'SRC_ANCHOR_TYPE' || type === 'SRC_IMAGE_ANCHOR_TYPE'
  const found = [isLink && 'link', isImage && 'image', selected && 'selection'].filter(Boolean) as string[]
  return groupLong(tab, {
    contexts: new Set(found.length > 0 ? found : ['page']),
    pageUrl: shownUrl(tab.state),
    linkUrl: isLink ? extra : undefined,
    srcUrl: isImage && !isLink ? extra : undefined,
    mediaType: isImage ? 'image' : undefined,
    selectionText: selected,
  })
}

/** With this many rows more, a menu fills the window. */
const mostRows = 8
const mostRowsOfOne = 2

/** Where they all together are too many, those with several have a row that leads to their own. */
function groupLong(tab: BrowserTabRuntime, context: ExtensionMenuContext): readonly MenuEntry[] {
  const offered = extensionsIn(tab).map((extension) => ({
    extension,
    entries: entriesOf(extension, tab, context),
  }))
  if (offered.flatMap(({ entries }) => entries).length <= mostRows)
    return offered.flatMap(({ entries }) => entries)
  return offered.flatMap(({ extension, entries }) =>
    entries.length <= mostRowsOfOne ? entries : [entryLeadingTo(extension, entries)],
  )
}

function entryLeadingTo({ id, name, icon }: InstalledWebExtension, entries: readonly MenuEntry[]): MenuEntry {
  return {
    id: `extension-context-menu-${id}`,
    title: name,
    titleMaxLines: 1,
    leading: <ExtensionIcon id={id} name={name} icon={icon} />,
    rowHeight,
    children: entries.map((entry) => ({ ...entry, subtitle: undefined, leading: undefined })),
  }
}

/** In the menu of a tab's card. */
export function entriesForTab(tabId: string): readonly MenuEntry[] {
  const tab = findTab(tabId)
  if (!tab) return []
  const children = entriesFor(tab, { contexts: new Set(['tab', 'page']), pageUrl: shownUrl(tab.state) })
  const { title } = currentTranslations().browser.extensions
  return children.length === 0
    ? []
    : [{ id: 'tab-extension-menu', title, icon: Puzzle, rowHeight: 48, children }]
}

/** On the extension's own button. */
export function entriesForAction(extension: InstalledWebExtension, tabId: string): readonly MenuEntry[] {
  const tab = findTab(tabId)
  const context = { contexts: new Set(['action']), pageUrl: tab ? shownUrl(tab.state) : '' }
  const own = tab ? entriesOf(extension, tab, context) : []
  const { id, surface } = extension
  const { extensions, plugins } = currentTranslations().browser
  return [
    ...own,
    ...(own.length > 0 ? [{ id: 'extension-action-divider', kind: 'divider' } as const] : []),
    ...(surface.optionsPage === undefined
      ? []
      : [
          {
            id: `extension-action-options-${id}`,
            title: plugins.settings,
            icon: Settings,
            rowHeight,
            onSelected: () => openOptionsPage(extension),
          },
        ]),
    {
      id: `extension-action-manage-${id}`,
      title: extensions.title,
      icon: Puzzle,
      rowHeight,
      onSelected: openExtensionsPage,
    },
  ]
}

function entriesFor(tab: BrowserTabRuntime, context: ExtensionMenuContext): readonly MenuEntry[] {
  return extensionsIn(tab).flatMap((extension) => entriesOf(extension, tab, context))
}

function extensionsIn(tab: BrowserTabRuntime): readonly InstalledWebExtension[] {
  return (store.get(installedExtensionsProvider) ?? []).filter(
    (extension) => extension.enabled && (!tab.isPrivate || extension.isAllowedInPrivateBrowsing),
  )
}

function entriesOf(
  extension: InstalledWebExtension,
  tab: BrowserTabRuntime,
  context: ExtensionMenuContext,
): readonly MenuEntry[] {
  const { id, name, icon } = extension
  return menuItemsFor(store.get(menus)[id] ?? [], context).map((shown, index): MenuEntry => {
    if (!shown) return { id: `extension-context-divider-${id}-${index}`, kind: 'divider' }
    const { item, label } = shown
    return {
      id: `extension-context-menu-${id}-${item.id}`,
      title: label,
      titleLead: shown.parentTitle,
      titleMaxLines: 1,
      subtitle: name,
      leading: <ExtensionIcon id={id} name={name} icon={icon} />,
      trailing: <Mark item={item} />,
      rowHeight,
      onSelected: () => click(extension, item, tab, context).catch(showExtensionError),
    }
  })
}

function Mark({ item: { type, isChecked } }: { readonly item: ExtensionMenuItem }) {
  if (type !== 'checkbox' && type !== 'radio') return null
  const Icon = isChecked ? (type === 'radio' ? CircleDot : CircleCheck) : Circle
  return <Icon aria-hidden size={20} />
}

async function click(
  { id }: InstalledWebExtension,
  item: ExtensionMenuItem,
  tab: BrowserTabRuntime,
  context: ExtensionMenuContext,
): Promise<void> {
  const { pageUrl, linkUrl, srcUrl, selectionText, isEditable = false, mediaType } = context
  const hasState = item.type === 'checkbox' || item.type === 'radio'
  await Promise.all([
    letIntoTab(id, tab.id),
    hasState && callHost(extensionRuntime.menuClicked, { id, itemId: item.id }),
  ])
  const info = {
    menuItemId: item.id,
    ...(item.parentId !== undefined && { parentMenuItemId: item.parentId }),
    pageUrl,
    frameId: 0,
    editable: isEditable,
    ...(linkUrl !== undefined && { linkUrl }),
    ...(srcUrl !== undefined && { srcUrl }),
    ...(mediaType !== undefined && { mediaType }),
    ...(selectionText && { selectionText }),
    ...(hasState && { wasChecked: item.isChecked, checked: item.type === 'radio' || !item.isChecked }),
  }
  tellExtensions('contextMenus.onClicked', (listener) =>
    listener.id === id ? [info, tabFor(listener, tab.id)] : undefined,
  )
}
