type Messages = Readonly<Record<string, { readonly message?: unknown } | null>>

/** The languages of the window, as packages call them. */
const localesOf: Readonly<Record<string, readonly string[]>> = {
  zh: ['zh', 'zh_CN'],
  en: ['en', 'en_US'],
}

/** Where a package has its texts: in its maker's language, and in the person's, which comes last. */
export function textFilesOf(
  { default_locale: usual }: { readonly default_locale?: unknown },
  language: string,
): readonly string[] {
  if (typeof usual !== 'string' || !/^\w+$/.test(usual)) return []
  return [usual, ...(localesOf[language] ?? [])].map((locale) => `_locales/${locale}/messages.json`)
}

/** Replaces `__MSG_name__`. Each file fills up the ones after it. */
export function textsFrom(files: readonly unknown[]): (text: string) => string {
  const known = new Map<string, string>()
  for (const messages of files)
    for (const [name, text] of Object.entries((messages ?? {}) as Messages))
      if (typeof text?.message === 'string') known.set(name.toLowerCase(), text.message)
  return (text) =>
    text.replace(/__MSG_([\w@]+)__/g, (whole, name: string) => known.get(name.toLowerCase()) ?? whole)
}

export const shownName = (text: string) => shown(text, 75) || '?'
export const shownDescription = (text: string) => shown(text, 300)

/** A stranger's words stand in our questions: they may neither turn what is around them nor push it out of sight. */
function shown(text: string, length: number): string {
  const plain = text.replace(/[\p{Cc}\p{Bidi_Control}\u2028\u2029\ufeff]+/gu, ' ').trim()
  return plain.length > length ? `${[...plain].slice(0, length).join('').trimEnd()}…` : plain
}
