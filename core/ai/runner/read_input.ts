import type { z } from 'zod'

type Issue = z.core.$ZodIssue

const mostTries = 3

/**
 * What a model has written for a tool. Small ones put a number where a text belongs, or a list into a text: that is read as
 * it was meant, instead of costing a turn.
 */
export function readInput<I extends z.ZodObject>(
  type: I,
  written: unknown,
): z.ZodSafeParseResult<z.infer<I>> {
  const input = structuredClone(written)
  for (let tries = 0; ; tries++) {
    const result = type.safeParse(input)
    // A list that was a text may hold more of the same.
    if (result.success || tries === mostTries) return result
    if (!result.error.issues.map((issue) => mend(input, issue)).includes(true)) return result
  }
}

function mend(input: unknown, { code, path, ...issue }: Issue): boolean {
  const key = path.at(-1)
  if (code !== 'invalid_type' || key === undefined) return false
  const holder = path.slice(0, -1).reduce<unknown>((value, each) => (value as never)?.[each], input)
  const values = holder as Record<PropertyKey, unknown>
  const meant = asType(values[key], (issue as { expected?: string }).expected)
  // Some write out what they leave out.
  const isLeftOut = values[key] === null
  if (isLeftOut) delete values[key]
  else if (meant !== undefined) values[key] = meant
  return isLeftOut || meant !== undefined
}

function asType(value: unknown, expected: string | undefined): unknown {
  if (expected === 'string') return ['number', 'boolean'].includes(typeof value) ? String(value) : undefined
  if (expected === 'array' && typeof value === 'object') return [value]
  if (typeof value !== 'string') return undefined
  try {
    return JSON.parse(value)
  } catch {
    return expected === 'array' ? [value] : undefined
  }
}
