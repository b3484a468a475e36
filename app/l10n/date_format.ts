const formats = new Map<string, Intl.DateTimeFormat>()

/** Making one takes longer than using it, so each is made once. */
export function dateFormat(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = `${locale} ${JSON.stringify(options)}`
  return formats.getOrInsertComputed(key, () => new Intl.DateTimeFormat(locale, options))
}
