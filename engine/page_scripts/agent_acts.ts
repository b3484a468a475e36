/**
 * What an assistant does in a page comes as trusted events in part, such as the text that it enters. It is no act of the
 * person, and so the scripts that listen to them look here. They are built apart and share nothing but this name.
 */
const mark = 'vexlanAgentActs'
const shared = globalThis as unknown as Record<string, number>

/** The page can put elements under any name, but own none. */
export function isAgentActing(): boolean {
  return Object.hasOwn(shared, mark) && (shared[mark] as number) > 0
}

export function asAgent<T>(act: () => T): T {
  const depth = isAgentActing() ? (shared[mark] as number) : 0
  const set = (value: number) => Object.defineProperty(shared, mark, { value, configurable: true })
  set(depth + 1)
  try {
    return act()
  } finally {
    set(depth)
  }
}
