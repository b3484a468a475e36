import { SignInReport } from './sign_in_report.ts'
import { channelMethods, enumeration, int64, type ValueOf } from './wire/wire.ts'

const method = channelMethods('net.vexlan.browser/telemetry')

/** Who can be told of something. The window collects nothing for those that nobody has named. */
export type ReceiverName = 'faults' | 'analytics' | 'activity'

export const AppLifecycle = enumeration('AppLifecycle', ['resumed', 'inactive', 'paused', 'detached'])
export type AppLifecycle = ValueOf<typeof AppLifecycle>

export const telemetry = {
  /** The person has agreed, and the start is over. */
  begin: method('begin'),
  follow: method('follow', { takes: AppLifecycle }),
  /** Goes where faults go, under the same rules. */
  tellOfSignIn: method('tellOfSignIn', { takes: SignInReport }),
  /** Deletes what waits to be sent. */
  clear: method('clear'),
  /** Of all our processes, in bytes. */
  memory: method('memory', { gives: int64 }),
}
