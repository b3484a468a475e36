import type { Protocol } from 'puppeteer-core'

/** Of the fields that a form has sent with something in them. */
export function namesOfSent({ headers, postDataEntries = [] }: Protocol.Network.Request): readonly string[] {
  const parts = postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64'))
  const body = Buffer.concat(parts).toString()
  const type = new Headers(headers).get('content-type') ?? ''
  if (/^application\/x-www-form-urlencoded\b/i.test(type))
    return [...new URLSearchParams(body)].flatMap(([name, value]) => (value === '' ? [] : name))
  if (!/^multipart\/form-data\b/i.test(type)) return []
  return [...body.matchAll(/; name="([^"\r\n]*)"\r\n\r\n(?!\r\n)/g)].map(([, name = '']) =>
    name.replace(/%(22|0D|0A)/g, decodeURIComponent),
  )
}
