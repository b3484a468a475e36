interface Task<T> {
  /** Whether the work is still wanted. */
  isCurrent(): boolean
  run(): Promise<T>
}

/** Work for one owner that must not overlap: each task starts when the one before has ended, however it did. */
export class SerialTaskChain {
  #tail: Promise<unknown> = Promise.resolve()

  /** Ends with the last task there is by now. */
  get ended(): Promise<unknown> {
    return this.#tail
  }

  add<T>(task: () => Promise<T>): Promise<T> {
    const result = this.#tail.then(task)
    this.#tail = result.catch(() => {})
    return result
  }

  /** Answers nothing when the work was no longer wanted when its turn came. */
  run<T>(task: Task<T>): Promise<T | undefined> {
    return this.add(async () => {
      if (!task.isCurrent()) return undefined
      await frameDrawn()
      return task.isCurrent() ? task.run() : undefined
    })
  }
}

const chains = new WeakMap<object, SerialTaskChain>()

export function serialTaskChainOf(owner: object): SerialTaskChain {
  const chain = chains.get(owner) ?? new SerialTaskChain()
  chains.set(owner, chain)
  return chain
}

/** A hidden window draws no frames: waiting for one would hold the chain up until somebody looks again. */
async function frameDrawn(): Promise<void> {
  if (document.hidden) return
  const end = new AbortController()
  await new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    // It is hidden now.
    document.addEventListener('visibilitychange', () => resolve(), { signal: end.signal })
  })
  end.abort()
}
