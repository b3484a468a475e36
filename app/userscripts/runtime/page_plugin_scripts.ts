import { pageWorldName } from '../../../protocol/page_world.ts'
import type { UserScript } from '../../../protocol/web_view/web_view.ts'
import type { UserScriptInjectionBundle } from './execution_bundle.ts'
import {
  type BrowserUserScriptRunAt,
  type PagePlugin,
  type PagePluginScript,
  runAtTexts,
} from './user_script_records.ts'

export const pagePluginGroup = 'vexlan.webview_plugins'
/** The name of the host in our world of a page. */
export const pluginHostName = '__vexlanWebViewPluginHost'

/** One text among those that make the page plugins of one time. */
export interface ScriptPart {
  readonly component: string
  readonly text: string
  /** What of it is not the script's own. */
  readonly wrapperLength: number
}

export function executionKeyOf(plugin: PagePlugin, script: PagePluginScript): string {
  return `${plugin.id}:${script.key}:${script.runAt}`
}

function hostParts({ host, plugins }: UserScriptInjectionBundle): ScriptPart[] {
  const configs = Object.fromEntries(plugins.map(({ id, config }) => [id, config]))
  const config = `${pluginHostName}.pluginConfigs = ${JSON.stringify(configs)}`
  return [
    { component: 'host', text: host.installScript, wrapperLength: 0 },
    { component: 'config', text: config, wrapperLength: 0 },
  ]
}

function pluginParts({ plugins }: UserScriptInjectionBundle, runAt: BrowserUserScriptRunAt): ScriptPart[] {
  return plugins.flatMap((plugin) =>
    plugin.scripts
      .filter((script) => script.runAt === runAt)
      .map((script) => {
        const text = wrapPagePluginScript(plugin, script)
        const component = executionKeyOf(plugin, script)
        return { component, text, wrapperLength: text.length - script.source.length }
      }),
  )
}

/** The host runs the script at its time and remembers how that went. */
function wrapPagePluginScript(plugin: PagePlugin, script: PagePluginScript): string {
  const run = {
    executionKey: executionKeyOf(plugin, script),
    pluginId: plugin.id,
    scriptKey: script.key,
    runAt: runAtTexts[script.runAt],
  }
  return `${pluginHostName}.runScript(${JSON.stringify(run)}, () => {\n${script.source}\n})`
}

export function partsOf(bundle: UserScriptInjectionBundle, runAt: BrowserUserScriptRunAt): ScriptPart[] {
  return [...hostParts(bundle), ...pluginParts(bundle, runAt)]
}

/** All of one time as a single text, for a place that takes only one. */
export function assemblePagePluginScript(
  bundle: UserScriptInjectionBundle,
  runAt: BrowserUserScriptRunAt,
): string {
  return partsOf(bundle, runAt)
    .map(({ text }) => `${text}\n`)
    .join('')
}

/** Each script is registered by itself: a syntax error then stops that one and no other. */
export function buildPagePluginUserScripts(bundle: UserScriptInjectionBundle): UserScript[] {
  const userScript = (injectionTime: UserScript['injectionTime']) => (part: ScriptPart) => ({
    allowedOriginRules: ['*'],
    contentWorld: { name: pageWorldName },
    forMainFrameOnly: true,
    groupName: pagePluginGroup,
    injectionTime,
    source: part.text,
  })
  return [
    ...partsOf(bundle, 'documentStart').map(userScript('AT_DOCUMENT_START')),
    ...pluginParts(bundle, 'documentEnd').map(userScript('AT_DOCUMENT_END')),
  ]
}

/** Equal for two bundles that put the same scripts into pages. */
export function pagePluginScriptFingerprint(bundle: UserScriptInjectionBundle): string {
  return JSON.stringify(bundle)
}
