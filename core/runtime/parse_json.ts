/** Nothing for a text that is no JSON, which a stored one may have become. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
