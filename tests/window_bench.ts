import { callCore as call } from '../app/core_bridge/runtime/core_link.ts'
import { storedPreferences } from '../protocol/preferences.ts'
import { Handle } from '../protocol/wire/wire.ts'

export { openCallCount } from '../app/core_bridge/runtime/core_link.ts'

/** The whole road: encode, cross to the host and the core's thread, SQLite, and back. Times in milliseconds. */
export async function callCore(count: number): Promise<number[]> {
  const preferences = Handle.standing('BrowserPreferences')
  const times: number[] = []
  for (let done = 0; done < count; done++) {
    const began = performance.now()
    await call(storedPreferences.themeMode.get, { preferences })
    times.push(performance.now() - began)
  }
  return times
}
