type Prepare = (values: readonly unknown[]) => readonly unknown[] | Promise<readonly unknown[]>

/** What an operation is given has to become JSON before it travels. Only the values that aren't yet stand here. */
export const preparations: Readonly<Record<string, Prepare>> = {
  'scripting.executeScript': ([injection, ...rest]) => {
    const { func, function: older = func, ...options } = injection as Record<string, unknown>
    return [{ ...options, ...(typeof older === 'function' && { func: String(older) }) }, ...rest]
  },
}
