import {
  apiFamilies,
  engineNamespaces,
  isRightInEngine,
  ownRuntimeEvents,
  ownRuntimeOperations,
  refusedPermissions,
} from '../../../protocol/extension_api.ts'
import { callable } from './callable.ts'
import { OwnEvent } from './event.ts'
import { wrapPort } from './messages.ts'
import { askBrowser, beginning, connectToBrowser, native, roots } from './native.ts'
import { preparations } from './prepare_values.ts'
import { replace, replaceForGood } from './replace.ts'

type Members = Record<string, unknown>

const { runtime } = native
const wanted = new Set(
  ['permissions', 'optional_permissions'].flatMap((key) => (beginning.manifest[key] ?? []) as string[]),
)

function operation(name: string) {
  return callable(async (values) => askBrowser(name, await (preparations[name]?.(values) ?? values)), runtime)
}

function refusal(name: string) {
  return callable(async () => {
    const reason = `chrome.${name} is not available in this browser`
    void askBrowser('missing', [name]).catch(() => {})
    throw new Error(reason)
  }, runtime)
}

/**
 * Puts our own families in the place of Chromium's, which would act on Chromium's own tabs, our window among them.
 * Answers the events that the browser tells of, by name.
 */
export function replaceFamilies(): ReadonlyMap<string, OwnEvent> {
  const events = new Map<string, OwnEvent>()
  const eventOf = (name: string) => {
    const event = new OwnEvent(() => void askBrowser('listen', [name]).catch(() => {}))
    events.set(name, event)
    return event
  }
  const built = new Map<string, unknown>()
  const namespaces = new Set([
    ...roots.flatMap((root) => Object.keys(root)),
    ...Object.keys(apiFamilies),
    ...refusedPermissions,
    // Their rights bear the names of what they are for.
    ...[...wanted].filter((name) => /^\w+$/.test(name) && !isRightInEngine(name)),
  ])
  for (const name of namespaces) {
    if (engineNamespaces.has(name)) continue
    const family = apiFamilies[name]
    if (refusedPermissions.has(name) && !wanted.has(name)) built.set(name, undefined)
    else if (refusedPermissions.has(name) || (!family && !native[name])) built.set(name, refuseAll(name))
    else if (!native[name] && family?.permission && !wanted.has(family.permission)) continue
    else built.set(name, buildFamily(name, eventOf))
  }
  for (const root of roots) {
    for (const [name, family] of built) replaceForGood(root, name, family)
    for (const name of ownRuntimeOperations) replace(root.runtime, name, operation(`runtime.${name}`))
  }
  for (const name of ownRuntimeEvents) {
    const event = new OwnEvent()
    events.set(`runtime.${name}`, event)
    for (const root of roots) replace(root.runtime, name, event)
  }
  return events
}

function buildFamily(namespace: string, eventOf: (name: string) => OwnEvent): Members {
  const { operations = [], events = [] } = apiFamilies[namespace] ?? {}
  const members: Members = {}
  const known = (native[namespace] ?? {}) as Members
  for (const member of new Set([...Object.keys(known), ...operations, ...events])) {
    const name = `${namespace}.${member}`
    if (events.includes(member)) members[member] = eventOf(name)
    else if (/^on[A-Z]/.test(member)) members[member] = new OwnEvent()
    else if (operations.includes(member)) members[member] = operation(name)
    else if (typeof known[member] === 'function') members[member] = refusal(name)
    else members[member] = known[member]
  }
  if (namespace === 'tabs') members.connect = connectToTab
  return members
}

/** Whatever an extension may look for there. */
function refuseAll(namespace: string): unknown {
  const members = new Map<string, unknown>()
  const get = (_: object, key: string | symbol) => {
    if (typeof key === 'symbol' || key === 'then') return undefined
    const member =
      members.get(key) ?? (/^on[A-Z]/.test(key) ? new OwnEvent() : refusal(`${namespace}.${key}`))
    members.set(key, member)
    return member
  }
  return new Proxy({}, { get })
}

function connectToTab(tabId: number, options: { readonly name?: string } = {}) {
  return wrapPort(connectToBrowser('tabs.connect', [tabId, options]), options.name ?? '')
}
