const formats = new Map<string, Intl.DateTimeFormat>()

/** Making one takes longer than using it, so each is made once. */
export function dateFormat(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const place = locale === 'en' ? englishOfDevice() : locale
  const key = `${place} ${JSON.stringify(options)}`
  return formats.getOrInsertComputed(key, () => new Intl.DateTimeFormat(place, options))
}

/** Days and hours as one writes them there: “22:56” in London or Berlin is “10:56 PM” in New York. */
function englishOfDevice(): string {
  return `en-${new Intl.Locale(navigator.language).maximize().region ?? 'US'}`
}
