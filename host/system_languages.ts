/**
 * The languages that the person's system speaks, the most wanted first, as Chromium takes them. On Linux it knows only
 * those that its package brought texts for, and pages and our own window would get English.
 */
export function systemLanguages({ LANGUAGE, LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): string[] {
  const locale = LC_ALL || LC_MESSAGES || LANG || 'C'
  if (/^(C|POSIX)\b/.test(locale)) return []
  const tags = (LANGUAGE || locale)
    .split(':')
    .map((name) => name.replace(/[.@].*/, '').replace('_', '-'))
    .filter((tag) => /^[a-z]{2,3}(-[A-Z]{2})?$/.test(tag))
  return tags.length === 0
    ? []
    : [...new Set([...tags.flatMap((tag) => [tag, tag.slice(0, tag.search(/-|$/))]), 'en-US', 'en'])]
}
