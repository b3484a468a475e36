import { addressToRead } from '../../../protocol/pdf_address.ts'
import { readableHost } from './readable_host.ts'

/** What is longer is data and no name of anything. */
const longestAddress = 5000

/** Some letters and signs are drawn as a gap. */
const visible = /^[[\p{L}--\p{Default_Ignorable_Code_Point}]\p{M}\p{N}\p{P}[\p{S}--\u2800]]+$/v

/**
 * An address with its letters in place of their codes. Whoever opens the readable one comes to the same page, and nothing
 * in it can't be seen or only looks like a part of an address.
 */
export function readableAddress(given: string): string {
  const address = addressToRead(given)
  if (address.length > longestAddress) return address
  const readable = readableText(address).replace(
    /^(https?:\/\/)([^/?#:@\\]+)(?=$|[/?#:])/i,
    (_, scheme: string, host: string) => scheme + readableHost(host),
  )
  return URL.parse(readable)?.href === URL.parse(address)?.href ? readable : address
}

/** ASCII stays in codes: there it is what has a meaning in an address. */
function readableText(text: string): string {
  return text.replace(/(%[89a-f][\da-f])+/gi, (codes) => {
    try {
      const letters = decodeURIComponent(codes)
      return visible.test(letters) ? letters : codes
    } catch {
      return codes
    }
  })
}

/** What a page without a title is called by: that of a file, not of what a server makes of one. */
export function fileName(address: string): string | undefined {
  const { pathname = '' } = URL.parse(address.replace(/^blob:/, '')) ?? {}
  // A page can have millions of letters here, and every bar and list asks anew.
  const file = pathname.slice(pathname.lastIndexOf('/') + 1).slice(-longestAddress)
  return /.\.(?!html?$|php$|aspx?$|jsp$|cgi$)[a-z][a-z\d]{1,4}$/i.test(file) ? readableText(file) : undefined
}
