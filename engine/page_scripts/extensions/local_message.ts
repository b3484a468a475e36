import type { LocalMessage } from '../../../protocol/extension_link.ts'

/** `$NAME$` stands for a placeholder of the message, `$1` for what the caller gives, `$$` for the sign itself. */
export function localMessage(
  messages: Readonly<Record<string, LocalMessage>>,
  name: string,
  given: unknown = [],
): string {
  const found = messages[name.toLowerCase()]
  const substitutions = Array.isArray(given) ? given : [given]
  const fill = (text: string) =>
    text.replace(/\$([1-9$])/g, (_, sign: string) =>
      sign === '$' ? '$' : String(substitutions[Number(sign) - 1] ?? ''),
    )
  const placeholders = Object.fromEntries(
    Object.entries(found?.placeholders ?? {}).map(([key, { content }]) => [key.toLowerCase(), content]),
  )
  return (found?.message ?? '')
    .split(/(\$[\w@]+\$)/)
    .map((part, index) =>
      fill(index % 2 === 1 ? (placeholders[part.slice(1, -1).toLowerCase()] ?? part) : part),
    )
    .join('')
}
