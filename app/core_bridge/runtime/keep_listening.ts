import { logWarning } from '../../telemetry/app_logger.ts'
import type { StreamListener } from './core_link.ts'

interface Listening<I> {
  /** Begins where the last stream has ended. */
  readonly listen: (listener: StreamListener<I>) => Promise<() => void>
  readonly onItem: (item: I) => void
  readonly onLost?: (error: unknown) => void
  /** In the log. */
  readonly scope?: string
}

const firstDelayMs = 200
const longestDelayMs = 10_000

/** Listens until the answer is called. A lost stream begins again, each time a little later. */
export function keepListening<I>(
  name: string,
  { listen, onItem, onLost, scope = 'AgentThreadStream' }: Listening<I>,
): () => void {
  let isWanted = true
  let delayMs = firstDelayMs
  let timer: ReturnType<typeof setTimeout> | undefined
  let stop = () => {}

  const lose = (error?: unknown) => {
    if (!isWanted) return
    logWarning(`${name}_lost`, { scope, error })
    onLost?.(error)
    timer = setTimeout(begin, delayMs)
    delayMs = Math.min(delayMs * 2, longestDelayMs)
  }
  const begin = async () => {
    try {
      const stopListening = await listen({
        item(value) {
          delayMs = firstDelayMs
          if (isWanted) onItem(value)
        },
        end: lose,
      })
      if (isWanted) stop = stopListening
      else stopListening()
    } catch (error) {
      lose(error)
    }
  }
  void begin()
  return () => {
    isWanted = false
    clearTimeout(timer)
    stop()
  }
}
