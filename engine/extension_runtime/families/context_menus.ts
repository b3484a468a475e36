import type { ExtensionMenuItem, ExtensionMenus } from '../../../protocol/extension_menus.ts'
import type { RunningExtension } from '../../../protocol/extension_runs.ts'
import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import type { HostFamily } from '../family.ts'

interface Properties {
  readonly id?: string | number
  readonly title?: string
  readonly type?: ExtensionMenuItem['type']
  readonly contexts?: string | readonly string[]
  readonly parentId?: string | number
  readonly checked?: boolean
  readonly enabled?: boolean
  readonly visible?: boolean
  readonly documentUrlPatterns?: readonly string[]
  readonly targetUrlPatterns?: readonly string[]
}

/** Workers add their entries when they are installed, and count on finding them later. */
const menusKept = 'menus'
/** As many as Chromium takes. */
const mostItems = 1000
const longestTitle = 300
const itemsOf = ({ kept }: RunningExtension) => (kept[menusKept] ?? []) as readonly ExtensionMenuItem[]

function changed(item: ExtensionMenuItem, properties: Properties): ExtensionMenuItem {
  const { title, type, contexts, parentId, checked, enabled, visible } = properties
  const { documentUrlPatterns, targetUrlPatterns } = properties
  return {
    ...item,
    ...(title !== undefined && { title: String(title).slice(0, longestTitle) }),
    ...(type !== undefined && { type }),
    ...(contexts !== undefined && { contexts: [contexts].flat() as readonly string[] }),
    ...(parentId != null && { parentId: String(parentId) }),
    ...(checked !== undefined && { isChecked: checked }),
    ...(enabled !== undefined && { isEnabled: enabled }),
    ...(visible !== undefined && { isVisible: visible }),
    ...(documentUrlPatterns && { documentUrlPatterns }),
    ...(targetUrlPatterns && { targetUrlPatterns }),
  }
}

/** One of those that stand together is chosen at a time. */
function afterClick(items: readonly ExtensionMenuItem[], clicked: ExtensionMenuItem) {
  if (clicked.type === 'checkbox')
    return items.map((item) => (item === clicked ? { ...item, isChecked: !item.isChecked } : item))
  if (clicked.type !== 'radio') return items
  const siblings = items.filter(({ parentId }) => parentId === clicked.parentId)
  const place = siblings.indexOf(clicked)
  const ends = (index: number) => siblings[index]?.type !== 'radio'
  let first = place
  while (!ends(first - 1)) first--
  let last = place
  while (!ends(last + 1)) last++
  const group = siblings.slice(first, last + 1)
  return items.map((item) => (group.includes(item) ? { ...item, isChecked: item === clicked } : item))
}

export const contextMenus: HostFamily = (runtime) => {
  const { channels } = runtime
  const store = async (extension: RunningExtension, items: readonly ExtensionMenuItem[]) => {
    await runtime.keep(extension, menusKept, items)
    channels.call(extensionRuntime.onMenusChanged, undefined)
  }
  const find = (extension: RunningExtension, given: string | number): ExtensionMenuItem => {
    const item = itemsOf(extension).find(({ id }) => id === String(given))
    if (!item) throw new Error(`Cannot find menu item with id ${given}`)
    return item
  }
  channels.serve(extensionRuntime.menus, async (): Promise<ExtensionMenus> => {
    const running = [...(await runtime.running()).values()]
    return Object.fromEntries(running.map((extension) => [extension.id, itemsOf(extension)]))
  })
  channels.serve(extensionRuntime.menuClicked, async ({ id, itemId }) => {
    const extension = (await runtime.running()).get(id)
    const items = extension ? itemsOf(extension) : []
    const clicked = items.find((item) => item.id === itemId)
    const after = clicked && afterClick(items, clicked)
    if (extension && after && after !== items) await store(extension, after)
  })
  return {
    async create({ extension }, properties: Properties) {
      const items = itemsOf(extension)
      const id = String(properties.id ?? crypto.randomUUID())
      if (items.some((item) => item.id === id)) throw new Error(`Cannot create item with duplicate id ${id}`)
      if (items.length >= mostItems)
        throw new Error(`An extension can create a maximum of ${mostItems} menu items.`)
      if (properties.parentId != null) find(extension, properties.parentId)
      const fresh: ExtensionMenuItem = {
        id,
        title: '',
        type: 'normal',
        contexts: ['page'],
        isChecked: false,
        isEnabled: true,
        isVisible: true,
        documentUrlPatterns: [],
        targetUrlPatterns: [],
      }
      await store(extension, [...items, changed(fresh, properties)])
      return id
    },
    async update({ extension }, id: string | number, properties: Properties) {
      const item = find(extension, id)
      await store(
        extension,
        itemsOf(extension).map((each) => (each === item ? changed(item, properties) : each)),
      )
    },
    async remove({ extension }, id: string | number) {
      const gone = new Set([find(extension, id).id])
      for (const item of itemsOf(extension)) if (gone.has(item.parentId ?? '')) gone.add(item.id)
      await store(
        extension,
        itemsOf(extension).filter((item) => !gone.has(item.id)),
      )
    },
    removeAll: ({ extension }) => store(extension, []),
  }
}
