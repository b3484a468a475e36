import { BlockList, isIPv6 } from 'node:net'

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
  '64:ff9b::/96',
  'fc00::/7',
  'fe80::/10',
  'ff00::/8',
]
// One list for both kinds answers wrongly: the rules of one also match addresses of the other.
const lists = { ipv4: new BlockList(), ipv6: new BlockList() }
for (const network of networks) {
  const [address = '', bits] = network.split('/')
  const kind = kindOf(address)
  lists[kind].addSubnet(address, Number(bits), kind)
}

/** This machine, its network and what lies behind it. */
export function isLocalAddress(address: string): boolean {
  const kind = kindOf(address)
  return lists[kind].check(address, kind)
}

function kindOf(address: string): 'ipv4' | 'ipv6' {
  return isIPv6(address) ? 'ipv6' : 'ipv4'
}
