const numbers = new Map<string, number>()

/**
 * Stands for an address in the log, as `https://site-3`: a load can be followed there, and nobody learns where it went.
 * The numbers begin anew at each start.
 */
export function siteForLog(url = ''): string {
  const { protocol = '', host = '' } = URL.parse(url) ?? {}
  if (/^(https?|wss?):$/.test(protocol)) {
    const number = numbers.get(host) ?? numbers.size + 1
    numbers.set(host, number)
    return `${protocol}//site-${number}`
  }
  // Others are made up by whoever wrote the link.
  return /^(about|blob|data|file|vexlan):$/.test(protocol) ? protocol : '<other>'
}

/** Without those that are numbered already. */
const webAddresses = /\b(?:https?|wss?):\/\/(?!site-\d+\b)[^\s"'<>]+/gi

/** A text of ours in which an address may stand, such as the places of a stack: behind an address stays the line. */
export function withoutAddresses(text: string): string {
  return text.replace(webAddresses, (address) => {
    const end = /(?::\d+){0,2}[).,:;\]}]{0,9}$/.exec(address)?.[0] ?? ''
    return siteForLog(address.slice(0, address.length - end.length)) + end
  })
}
