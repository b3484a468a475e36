/** The kinds of sources that a policy may name. Without one of them, `default-src` holds. */
const directives = /^(?:default|script|style|img|font|media|frame|child|connect)-src(?:-elem)?$/

/** Changes the headers of a page, so that its policy lets through what comes from there. False when it does already. */
export function admitSource(headers: Headers, source: string): boolean {
  const before = headers.get('content-security-policy')
  if (before === null) return false
  const after = before
    .split(',')
    .map((policy) =>
      policy
        .split(';')
        .map((directive) => withSource(directive, source))
        .join(';'),
    )
    .join(',')
  if (after !== before) headers.set('content-security-policy', after)
  return after !== before
}

function withSource(directive: string, source: string): string {
  const [name = '', ...sources] = directive.trim().split(/\s+/)
  if (!directives.test(name.toLowerCase())) return directive
  return [name, ...sources.filter((each) => each.toLowerCase() !== "'none'"), source].join(' ')
}
