import { callCore, openCallCount } from '../app/core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../app/core_bridge/runtime/native_core_service.ts'
import { describeErrorForUser } from '../app/shell/error_messages.ts'
import { storedPreferences } from '../protocol/preferences.ts'
import { Handle } from '../protocol/wire/wire.ts'

/** The program of a window that talks to the core and nothing else. */
const preferences = Handle.standing('BrowserPreferences')
const readThemeMode = () =>
  nativeCoreService.runOperation('test.read', () =>
    callCore(storedPreferences.themeMode.get, { preferences }),
  )

const testCore = {
  openCallCount,

  /** The whole road: encode, cross to the host and the core's thread, SQLite, and back. In milliseconds. */
  async callTimes(count: number): Promise<number[]> {
    const times: number[] = []
    for (let done = 0; done < count; done++) {
      const began = performance.now()
      await callCore(storedPreferences.themeMode.get, { preferences })
      times.push(performance.now() - began)
    }
    return times
  },

  /** Keeps calls in flight until the first one fails, and says how all of them ended. */
  async callUntilFailure(): Promise<string[]> {
    const ends: string[] = []
    const runOne = async (): Promise<void> => {
      while (!ends.some((end) => end !== 'answered')) {
        ends.push(await readThemeMode().then(() => 'answered', describeErrorForUser))
      }
    }
    await Promise.all(Array.from({ length: 20 }, runOne))
    return ends.filter((end) => end !== 'answered')
  },

  callOnce: () => readThemeMode().then(() => 'answered', describeErrorForUser),
}
export type TestCore = typeof testCore
Object.assign(globalThis, { testCore })
await nativeCoreService.ensureInitialized()
document.body.dataset.startup = 'ready'
