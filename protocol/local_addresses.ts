/** 198.18.0.0/15 is missing on purpose: common proxy programs give its addresses to every site. */
const networks = [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.168.0.0/16',
  '224.0.0.0/3',
  '::/127',
  '::ffff:0:0/96',
  'fc00::/7',
  'fe80::/10',
  'ff00::/8',
].map(networkOf)

/** Where mobile lines have no other addresses, each of the older kind stands at the end of one of these. */
const translated = networkOf('64:ff9b::/96')

function networkOf(network: string) {
  const [address = '', length] = network.split('/')
  const bits = bitsOf(address)
  return { size: bits.length, begin: bits.slice(0, Number(length)) }
}

/** This machine, its network and what lies behind it, by an address of numbers. */
export function isLocalAddress(address: string): boolean {
  const written = bitsOf(address)
  const isTranslated = written.length === translated.size && written.startsWith(translated.begin)
  const bits = isTranslated ? written.slice(translated.begin.length) : written
  return networks.some(({ size, begin }) => size === bits.length && bits.startsWith(begin))
}

/** A name without a dot, or one that no server of the web can have. */
const localNames = /^[^.:]+\.?$|\.(?:localhost|local|lan|home|internal|intranet|corp|private|home\.arpa)\.?$/

/** As far as the name alone tells: others may lead here, too. */
export function isLocalHost(hostname: string): boolean {
  if (localNames.test(hostname)) return true
  const literal = /^\[(.+)\]$|^(\d+(?:\.\d+){3})$/.exec(hostname)
  return literal !== null && isLocalAddress(literal[1] ?? literal[2] ?? '')
}

/** Nothing that is sent there passes anybody else. */
export function isThisMachine(hostname: string): boolean {
  return /^(?:(?:.+\.)?localhost\.?|127\.\d+\.\d+\.\d+|\[::1\])$/.test(hostname)
}

function bitsOf(address: string): string {
  const inBits = (numbers: readonly number[], size: number) =>
    numbers.map((number) => number.toString(2).padStart(size, '0')).join('')
  if (!address.includes(':')) return inBits(address.split('.').map(Number), 8)
  // The parser knows every way to write one, but not the name of a network card behind it.
  const { hostname } = new URL(`http://[${address.replace(/%.*/, '')}]`)
  const [before = [], after = []] = hostname
    .slice(1, -1)
    .split('::')
    .map((part) => part.split(':').filter(Boolean))
  const zeros = Array<string>(8 - before.length - after.length).fill('0')
  return inBits(
    [...before, ...zeros, ...after].map((group) => Number.parseInt(group, 16)),
    16,
  )
}
