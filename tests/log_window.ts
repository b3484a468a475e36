import { flushLog, logInfo, openLogFiles } from '../app/telemetry/app_logger.ts'

/** Nothing but the log, for those who measure it. */
Object.assign(globalThis, {
  testLog: {
    /** Milliseconds for a line, with all that the window does for it afterwards. */
    async cost(lines: number, text: string): Promise<number> {
      await openLogFiles()
      const { port1, port2 } = new MessageChannel()
      const begun = performance.now()
      for (let line = 0; line < lines; line++) {
        logInfo(`bench_line line=${line} ${text}`, 'Bench')
        // Each in a turn of its own, as they come.
        await new Promise((resolve) => {
          port2.onmessage = resolve
          port1.postMessage(0)
        })
      }
      await flushLog()
      return (performance.now() - begun) / lines
    },
  },
})
document.body.dataset.startup = 'ready'
