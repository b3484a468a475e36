import * as calls from '../../../protocol/userscripts.ts'
import { type AnyOperation, type ArgumentsOf, Handle, type ResultOf } from '../../../protocol/wire/wire.ts'
import { callCore } from '../../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../../core_bridge/runtime/native_core_service.ts'
import { type OperationResult, runRepositoryAction } from '../../core_bridge/runtime/repository_support.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { FormatError } from '../../platform/format_error.ts'
import { StateError } from '../../platform/state_error.ts'
import { readUserScriptManifest, readUserScriptUpdateReport } from '../runtime/user_script_records.ts'

export interface NewUserScript {
  readonly source: string
  /** The link that it came from. */
  readonly pathLabel: string | undefined
  /** Of the installed script that it takes the place of. */
  readonly scriptId: string | undefined
}

const userScripts = Handle.standing('BrowserUserScripts')

/** The installed userscripts, as the core keeps them. Every call fails with what a screen can show. */
export const userScriptRepository = {
  manifests: () => run('manifests.list', calls.listUserScriptManifests, {}, readManifests),
  install: (script: NewUserScript) => run('install', calls.installUserScript, script),
  remove: (scriptId: string) => run('remove', calls.removeUserScript, { scriptId }),
  setEnabled: (scriptId: string, enabled: boolean) =>
    run('enabled', calls.setUserScriptEnabled, { scriptId, enabled }),
  source: (scriptId: string) => run('source', calls.getUserScriptSource, { scriptId }),
  update: () =>
    run('update', calls.checkUserScriptUpdates, {}, (text) => readUserScriptUpdateReport(readObject(text))),
  fetchSource: (url: string) => run('source.fetch', calls.fetchUserScriptSource, { url }),
}

async function run<O extends AnyOperation, T = ResultOf<O>>(
  name: string,
  operation: O,
  args: Omit<ArgumentsOf<O>, 'userScripts'>,
  read: (result: ResultOf<O>) => T = (result) => result as T,
): Promise<T> {
  const result = await runRepositoryAction(`userscripts.${name}`, () =>
    nativeCoreService.runOperation(operation.name, async () =>
      read((await callCore(operation as AnyOperation, { userScripts, ...args })) as ResultOf<O>),
    ),
  )
  return unwrapUserScriptResult(result)
}

function unwrapUserScriptResult<T>(result: OperationResult<T>): T {
  if (result.outcome === 'success') return result.value
  if (result.outcome === 'failure') throw result.error
  throw interrupted()
}

export function interrupted(): StateError {
  return new StateError(currentTranslations().browser.userScripts.operationInterrupted)
}

function readObject(text: string): unknown {
  const value: unknown = JSON.parse(text)
  if (typeof value === 'object' && value !== null && !Array.isArray(value)) return value
  throw new FormatError(pair('无法读取返回的信息', 'Could not read the returned information'))
}

function readManifests(text: string) {
  const value: unknown = JSON.parse(text)
  if (Array.isArray(value)) return value.map(readUserScriptManifest)
  throw new StateError(pair('无法读取网页插件列表', 'Could not read the webpage plugin list'))
}
