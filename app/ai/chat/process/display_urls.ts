/** Only these: any other site could pass for one by a parameter of the same name. */
const searchEngines: ReadonlySet<string> = new Set([
  'google.com',
  'bing.com',
  'cn.bing.com',
  'baidu.com',
  'duckduckgo.com',
])

/** Addresses as a person reads them: the site, or the words that were searched for. */
export function shortenUrlsForDisplay(text: string): string {
  return text.replaceAll(/https?:\/\/[^\s<>]+/g, displayForm)
}

function displayForm(address: string): string {
  const url = URL.parse(address)
  if (!url?.hostname) return address
  const host = url.hostname.replace(/^www\./, '')
  const words = ['q', 'wd'].map((name) => url.searchParams.get(name)?.trim()).find(Boolean)
  return (searchEngines.has(host) && words) || host
}
