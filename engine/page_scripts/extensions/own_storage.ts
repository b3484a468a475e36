import { callable } from './callable.ts'
import { askBrowser, native, roots } from './native.ts'
import { replace } from './replace.ts'

type Area = Readonly<Record<string, (...values: readonly unknown[]) => Promise<unknown>>>

/** The browser keeps what page scripts read: it has to know of a change before anyone else can be told. */
export function tellOfWriting(): void {
  for (const root of roots) {
    const storage = root.storage as Readonly<Record<string, Area>> | undefined
    for (const name of ['local', 'sync', 'session']) {
      const area = storage?.[name]
      if (!area) continue
      for (const operation of ['set', 'remove', 'clear']) {
        const write = area[operation]
        if (!write) continue
        const tellAfter = async (values: readonly unknown[]) => {
          try {
            return await write.apply(area, [...values])
          } finally {
            await askBrowser('storageWritten').catch(() => {})
          }
        }
        replace(area, operation, callable(tellAfter, native.runtime))
      }
    }
  }
}
