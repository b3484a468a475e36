import '../app/main.tsx'
import { Info } from 'lucide-react'
import { SettingsRow } from '../app/design/lists/SettingsRow.tsx'
import { useOpenPanePage } from '../app/settings/panes/pane_pages.tsx'
import { settingsCategories, settingsRows } from '../app/settings/settings_door.ts'

/** The browser with a feature that adds a category and a row, which opens a page of its own. */
const heard: string[] = []

const find = (key: string) =>
  document.querySelector<HTMLElement>(`[data-testid="${key}"]:not([inert] *)`) ?? undefined
const nextFrame = () => new Promise<number>(requestAnimationFrame)

/** Resolves with the time until the second frame for which it holds: the first one has been drawn then. */
async function drawnAfter(act: () => void, isThere: () => boolean): Promise<number> {
  const began = performance.now()
  act()
  while (!isThere()) await nextFrame()
  return (await nextFrame()) - began
}

const settingsFigures = {
  async firstFrameMs(): Promise<number> {
    const took = await drawnAfter(
      () => find('settings')?.click(),
      () => find('settings-overview') !== undefined,
    )
    find('browser-settings-close')?.click()
    while (document.querySelector('[data-testid="settings-overview"]')) await nextFrame()
    return took
  },

  /** In open settings, with the cursor in their search. */
  async searchMs(): Promise<number> {
    const rows = () => document.querySelectorAll('[data-testid^="settings-overview-"]').length
    const all = rows()
    const took = await drawnAfter(
      () => document.execCommand('insertText', false, 'cookie'),
      () => rows() < all,
    )
    document.execCommand('selectAll')
    document.execCommand('delete')
    while (rows() < all) await nextFrame()
    return took
  },

  /** On the storage page. */
  async framesWhileCounting(): Promise<number> {
    const isCounting = () => document.querySelector('[data-testid="storage-page"] progress') !== null
    while (isCounting()) await nextFrame()
    find('storage-refresh')?.click()
    while (!isCounting()) await nextFrame()
    const first = await nextFrame()
    let last = first
    let frames = 0
    for (; isCounting(); frames++) last = await nextFrame()
    return (frames * 1000) / (last - first)
  },
}
Object.assign(globalThis, { heard, settingsFigures })

settingsCategories.add('contact', {
  title: () => 'Call tests',
  icon: Info,
  open: () => heard.push('contact'),
})
// Every place has its row by now, so this one stands where another was.
Object.assign(settingsRows.get('webExtensions') ?? {}, {
  Row: ScriptsRow,
  searchWords: () => ['Userscripts'],
  reset: () => heard.push('reset'),
})

function ScriptsRow() {
  const openPanePage = useOpenPanePage()
  const open = () =>
    openPanePage({ key: 'scripts-page', title: () => 'Scripts', Content: () => 'No scripts yet' })
  return <SettingsRow title="Userscripts" onTap={open} data-testid="scripts-row" />
}
