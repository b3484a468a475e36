/** Whether a host lies on this machine or in its own network, where nobody speaks https. */
export function isLocalNetworkHost(host: string): boolean {
  const name = host.toLowerCase().replace(/\.$/, '')
  if (name === 'localhost' || name.endsWith('.localhost')) return true
  const bytes = name.includes(':') ? bytesOfIpv6(name) : bytesOfIpv4(name)
  return bytes !== undefined && (bytes.length === 4 ? isLocalIpv4(bytes) : isLocalIpv6(bytes))
}

function isLocalIpv4([first = 0, second = 0]: readonly number[]): boolean {
  if (first === 10 || first === 127) return true
  if (first === 172) return second >= 16 && second <= 31
  return (first === 192 && second === 168) || (first === 169 && second === 254)
}

function isLocalIpv6(bytes: readonly number[]): boolean {
  const [first = 0, second = 0] = bytes
  const head = bytes.slice(0, 10).every((byte) => byte === 0)
  if (head && bytes[10] === 255 && bytes[11] === 255) return isLocalIpv4(bytes.slice(12))
  const isLoopback = bytes.slice(0, 15).every((byte) => byte === 0) && bytes[15] === 1
  return isLoopback || (first & 0xfe) === 0xfc || (first === 0xfe && second >= 128 && second <= 191)
}

function bytesOfIpv4(host: string): readonly number[] | undefined {
  if (!/^\d{1,3}(\.\d{1,3}){3}$/.test(host)) return undefined
  const bytes = host.split('.').map(Number)
  return bytes.every((byte) => byte <= 255) ? bytes : undefined
}

function bytesOfIpv6(host: string): readonly number[] | undefined {
  // Written in full or in short, with an IPv4 address at the end or without: the engine's form has only numbers.
  const plain = URL.parse(`http://[${host.replace(/^\[|\]$/g, '')}]`)?.hostname.slice(1, -1)
  if (!plain) return undefined
  const [head = [], tail = []] = plain.split('::').map((part) => (part === '' ? [] : part.split(':')))
  const gap = new Array(8 - head.length - tail.length).fill('0')
  return [...head, ...gap, ...tail].flatMap((group) => {
    const value = Number.parseInt(group, 16)
    return [value >> 8, value & 255]
  })
}
