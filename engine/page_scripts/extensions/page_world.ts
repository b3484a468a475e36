/** What the scripts of an extension find under `chrome` in a web page, in the world that they have for themselves. */
import type { LinkAnswer, MessageSender, PageExtensionBeginning } from '../../../protocol/extension_link.ts'
import type { PageWorld } from '../../../protocol/page_world.ts'
import { answerMessage } from './answer_message.ts'
import { callable } from './callable.ts'
import { OwnEvent } from './event.ts'
import { tellOfKeptMenus } from './kept_menus.ts'
import { localMessage } from './local_message.ts'
import { pageStorage } from './page_storage.ts'
import { Port } from './port.ts'
import { admitStyles } from './refused_styles.ts'

/** Around this text: see `engine/extension_runtime/page_script_text.ts`. */
declare const vexlanBeginning: PageExtensionBeginning

const { id, manifest, language, filesAt, isPrivate, styles } = vexlanBeginning
const { vexlan: browser } = globalThis as unknown as { vexlan: PageWorld }
let { messages } = vexlanBeginning
const ports = new Map<number, Port>()
const runtime: Record<string, unknown> = { id }
const onMessage = new OwnEvent()
const onConnect = new OwnEvent()
let lastPort = 0

function openPort(key: number, name: string, sender?: unknown): Port {
  const port = new Port(name, sender, {
    post: (message) => browser.send('postToPort', { key, message }),
    close: () => {
      ports.delete(key)
      browser.send('closePort', { key })
    },
  })
  ports.set(key, port)
  return port
}

/** Scripts take it for their id, since it stands in the address of what they show. */
const filesHost = new URL(filesAt).hostname
const getURL = (path: string) => new URL(path.replace(/^\/+/, ''), filesAt).href
/** Some scripts listen only to their own worker, and compare its address. */
function fromOurPlace(sender: MessageSender): MessageSender {
  const place = (address = '') => address.replace(`chrome-extension://${id}`, new URL(filesAt).origin)
  return { ...sender, url: place(sender.url), origin: place(sender.origin) }
}
const callEngine = (call: string, values: readonly unknown[]) => browser.ask('call', { call, values })
const { storage, tellChanges } = pageStorage(callEngine, runtime, () => browser.send('hearStorage'))

Object.assign(runtime, {
  getURL,
  getManifest: () => structuredClone(manifest),
  onMessage,
  onConnect,
  sendMessage: callable(async (values) => {
    // The extension's own id may stand before the message.
    const [first, second] = values
    const hasId =
      typeof first === 'string' && values.length > 1 && (first === id || /^[a-p]{32}$/.test(first))
    if (hasId && first !== id)
      throw new Error('Could not establish connection. Receiving end does not exist.')
    return browser.ask('message', { message: (hasId ? second : first) ?? null })
  }, runtime),
  connect: (...values: readonly unknown[]) => {
    const options = values.find((value) => typeof value === 'object') as { name?: string } | undefined
    // Odd ones begin here, even ones at the other end.
    lastPort += 2
    const key = lastPort - 1
    const name = options?.name ?? ''
    const port = openPort(key, name)
    browser.send('openPort', { key, name })
    return port
  },
})

browser.answer('message', (told) => {
  const { message, sender } = told as { message: unknown; sender: MessageSender }
  return new Promise<LinkAnswer | null>((resolve) => {
    if (!answerMessage(onMessage, message, fromOurPlace(sender), resolve)) resolve(null)
  })
})
browser.answer('messages', (told) => {
  messages ??= told as PageExtensionBeginning['messages']
})
browser.answer('openPort', (told) => {
  const { key, name, sender } = told as { key: number; name: string; sender: MessageSender }
  if (!onConnect.hasListeners()) return false
  onConnect.tell(openPort(key, name, fromOurPlace(sender)))
  return true
})
browser.answer('portMessage', (told) => {
  const { key, message } = told as { key: number; message: unknown }
  const port = ports.get(key)
  port?.onMessage.tell(message, port)
})
browser.answer('portClosed', (told) => {
  const { key } = told as { key: number }
  ports.get(key)?.end()
  ports.delete(key)
})
browser.answer('storageChanged', (told) => {
  const [changes, area] = told as [unknown, 'local']
  tellChanges(changes, area)
})

/** Scripts that are not in a hurry wait for the document. Chromium gives the last ones a moment more. */
const idleMs = 200
browser.answer('reached', async (moment) => {
  if (document.readyState === 'loading')
    await new Promise((resolve) => document.addEventListener('DOMContentLoaded', resolve, { once: true }))
  if (moment === 'idle' && document.readyState !== 'complete')
    await new Promise((resolve) => {
      addEventListener('load', resolve, { once: true })
      setTimeout(resolve, idleMs)
    })
})

admitStyles()
tellOfKeptMenus()

/** They are here in the first frame, until the engine's own sheets take over. */
const sheets = styles.map((text) => {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(text)
  return sheet
})
if (sheets.length > 0) document.adoptedStyleSheets = [...document.adoptedStyleSheets, ...sheets]
browser.answer('dropStyles', () => {
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => !sheets.includes(sheet))
})

const chrome = {
  runtime,
  storage,
  i18n: {
    getMessage: (name: string, given?: unknown) =>
      name === '@@extension_id'
        ? filesHost
        : name === '@@ui_locale'
          ? language
          : localMessage(messages ?? {}, name, given),
    getUILanguage: () => language.replace('_', '-'),
    getAcceptLanguages: callable(async () => [...navigator.languages], runtime),
    detectLanguage: callable((values) => callEngine('i18n.detectLanguage', values), runtime),
  },
  // Nobody outside the engine gets at closed ones.
  dom: { openOrClosedShadowRoot: (element: Element) => element.shadowRoot },
  extension: { getURL, inIncognitoContext: isPrivate },
}
for (const name of ['chrome', 'browser'])
  Object.defineProperty(globalThis, name, { value: chrome, configurable: true, writable: true })
