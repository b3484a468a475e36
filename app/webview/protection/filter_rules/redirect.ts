import type { ExtensionRules, FilterAction, UrlTransform } from '../../../../protocol/filter_rules.ts'

/** Where a rule leads a request; none when that is nowhere, or where it was going anyway. */
export function redirectOf(
  redirect: FilterAction['redirect'],
  url: string,
  expression: RegExp | undefined,
  { id, filesAt }: Pick<ExtensionRules, 'id' | 'filesAt'>,
): string | undefined {
  const { extensionPath, regexSubstitution, transform } = redirect ?? {}
  const target =
    extensionPath !== undefined
      ? new URL(extensionPath.replace(/^\/+/, ''), filesAt).href
      : regexSubstitution !== undefined && expression
        ? substitute(url, expression, regexSubstitution)
        : transform
          ? transformed(url, transform)
          : redirect?.url
  // Rules often name the extension's own page by its whole address.
  const own = `chrome-extension://${id}/`
  const parsed = URL.parse(target?.startsWith(own) ? filesAt + target.slice(own.length) : (target ?? ''))
  const isPossible = parsed && ['http:', 'https:', 'data:'].includes(parsed.protocol)
  return isPossible && parsed.href !== url ? parsed.href : undefined
}

/** `\1` stands for the first group. */
function substitute(url: string, expression: RegExp, text: string): string | undefined {
  const found = expression.exec(url)
  if (!found) return undefined
  const made = text.replace(/\\(\d)/g, (_, group: string) => found[Number(group)] ?? '')
  return url.slice(0, found.index) + made + url.slice(found.index + found[0].length)
}

function transformed(address: string, transform: UrlTransform): string {
  const url = new URL(address)
  const { scheme, host, port, path, query, fragment, username, password, queryTransform } = transform
  if (scheme !== undefined) url.protocol = `${scheme}:`
  if (host !== undefined) url.hostname = host
  if (port !== undefined) url.port = port
  if (path !== undefined) url.pathname = path
  if (query !== undefined) url.search = query
  if (fragment !== undefined) url.hash = fragment
  if (username !== undefined) url.username = username
  if (password !== undefined) url.password = password
  const { removeParams = [], addOrReplaceParams = [] } = queryTransform ?? {}
  for (const name of removeParams) if (url.searchParams.has(name)) url.searchParams.delete(name)
  for (const { key, value, replaceOnly } of addOrReplaceParams)
    if (!replaceOnly || url.searchParams.has(key)) url.searchParams.set(key, value)
  return url.href
}
