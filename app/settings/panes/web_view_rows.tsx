import { type Getter, useAtomValue } from 'jotai'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import { preferenceSetting } from '../edits/preference_setting.ts'
import {
  offeredWebViewSettings,
  type WebViewSettingRow,
  webViewSettingsTable,
} from '../preferences/web_view_settings_table.ts'
import { settingsRows } from '../settings_door.ts'
import { SwitchRow } from './SwitchRow.tsx'

type SwitchKey = WebViewSettingRow['key']

const settings = new Map(webViewSettingsTable.map(({ key }) => [key, preferenceSetting(key)]))
const settingOf = (key: SwitchKey) => settings.get(key) as ReturnType<typeof preferenceSetting<SwitchKey>>

const rowsOf = (pane: WebViewSettingRow['pane']) => offeredWebViewSettings.filter((row) => row.pane === pane)
const wordsOf = (rows: readonly WebViewSettingRow[]) => () =>
  rows.flatMap(({ id }) => {
    const { title, subtitle } = currentTranslations().settings.webView[id]
    return [title, subtitle, otherWordsFor(id)]
  })

/** What people look for who don't know how the setting is called here. */
function otherWordsFor(id: WebViewSettingRow['id']): string {
  return id === 'backgroundAudioAllowed'
    ? pair('声音 视频 音乐 后台播放', 'sound, video, music, keep playing in the background')
    : ''
}

settingsRows.add('pagePrivacy', {
  Row: () => rowsOf('privacy').map((row) => <PageSettingRow key={row.id} row={row} />),
  searchWords: wordsOf(rowsOf('privacy')),
  status(get: Getter) {
    const { protectionOn, protectionOff } = currentTranslations().settings.dashboard
    return get(settingOf('webviewTrackingProtectionEnabled').provider) ? protectionOn : protectionOff
  },
  // All of the table, also those that this machine isn't offered.
  reset() {
    for (const setting of settings.values()) setting.reset()
  },
})
settingsRows.add('pageBehaviour', {
  Row: () => rowsOf('advanced').map((row) => <PageSettingRow key={row.id} row={row} />),
  searchWords: wordsOf(rowsOf('advanced')),
})

function PageSettingRow({ row: { key, id, inverted = false } }: { readonly row: WebViewSettingRow }) {
  const setting = settingOf(key)
  return (
    <SwitchRow
      {...useTexts().settings.webView[id]}
      value={useAtomValue(setting.provider) !== inverted}
      onChanged={(isOn) => setting.set(isOn !== inverted)}
      rowKey={`browser-webview-setting-row-${id}`}
      switchKey={`browser-webview-setting-${id}`}
    />
  )
}
