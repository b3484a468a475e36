import type { UserScriptResource } from './user_script_runs.ts'

/** What a userscript begins with. */
export interface UserScriptBeginning {
  readonly runAt: 'documentStart' | 'documentEnd'
  readonly grant: readonly string[]
  readonly values: Readonly<Record<string, string>>
  readonly resources: Readonly<Record<string, UserScriptResource>>
  /** Its styles stay, whatever the page does to its elements. */
  readonly keepsStyles: boolean
  /** `GM_info`. */
  readonly info: Readonly<Record<string, unknown>>
  /** Errors that come later name it. */
  readonly fileName: string
}

/**
 * The events by which the two halves of a script in the page's own world find each other. Nobody can guess them, and
 * no script of the page runs before they have.
 */
export interface HandoverNames {
  readonly port: string
  readonly beginning: string
  /** What is stored can't wait for the port: the page may go at once. */
  readonly values: string
}

const functions = [
  'addElement',
  'addStyle',
  'addValueChangeListener',
  'cookie',
  'deleteValue',
  'deleteValues',
  'download',
  'getResourceText',
  'getValue',
  'getValues',
  'listValues',
  'log',
  'notification',
  'openInTab',
  'registerMenuCommand',
  'removeValueChangeListener',
  'setClipboard',
  'setValue',
  'setValues',
  'unregisterMenuCommand',
] as const
type SharedName = (typeof functions)[number]

/** What a script can declare and then call. */
export type UserScriptFunction =
  | `GM_${SharedName}`
  | `GM.${SharedName}`
  | 'GM_getResourceURL'
  | 'GM.getResourceUrl'
  | 'GM_xmlhttpRequest'
  | 'GM.xmlHttpRequest'

const grants: ReadonlySet<string> = new Set([
  ...functions.flatMap((name) => [`GM_${name}`, `GM.${name}`]),
  ...['GM_getResourceURL', 'GM.getResourceUrl', 'GM_xmlhttpRequest', 'GM.xmlHttpRequest'],
  ...['none', 'unsafeWindow', 'window.close', 'window.focus', 'GM', 'GM_info', 'GM.info'],
])

/** Whether there is such a thing here. */
export const isUserScriptGrant = (name: string): boolean => grants.has(name)

const withoutFunctions: ReadonlySet<string> = new Set(['none', 'unsafeWindow', 'GM', 'GM_info', 'GM.info'])

/** Whether the script can do more than its page. */
export const hasFunctions = (grant: readonly string[]): boolean =>
  !grant.includes('none') && grant.some((name) => !withoutFunctions.has(name))

/** From a script to the browser, by name. */
export const userScriptCommands = [
  'Ran',
  /** The page's own scripts have begun before this one could enter their world. */
  'Late',
  'SetValues',
  'HttpRequest',
  'AbortRequest',
  'CookieList',
  'CookieSet',
  'CookieDelete',
  'TabOpen',
  'TabClose',
  'TabFocus',
  'SetClipboard',
  'RegisterMenu',
  'UnregisterMenu',
  'Notification',
  'RemoveNotification',
] as const
export type UserScriptCommand = (typeof userScriptCommands)[number]

/** From the browser to a script. */
export type UserScriptEvent =
  'UpdatedValues' | 'HttpRequested' | 'TabClosed' | 'MenuInvoked' | 'StylesSwitched'

/** How the error of a request begins whose site the script's header doesn't name. The site follows. */
export const undeclaredHost = 'Bad state: @connect does not allow '

/** What has come of a request of a script so far. */
export interface UserScriptHttpEvent {
  readonly id: string
  readonly type: string
  readonly upload: boolean
  readonly readyState: number
  readonly status: number
  readonly statusText: string
  readonly responseHeaders: string
  readonly finalUrl: string
  readonly loaded: number
  readonly total: number
  readonly lengthComputable: boolean
  readonly contentType: string
  /** With an event of type `part`, which the script hears nothing of: some of the answer's body, in base64. */
  readonly part: string | null
  readonly error: string | null
}

/** Before anything has come of it. */
export const unansweredRequest: Omit<UserScriptHttpEvent, 'id' | 'type'> = {
  upload: false,
  readyState: 1,
  status: 0,
  statusText: '',
  responseHeaders: '',
  finalUrl: '',
  loaded: 0,
  total: 0,
  lengthComputable: false,
  contentType: '',
  part: null,
  error: null,
}
