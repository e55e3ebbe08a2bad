import dns from 'node:dns'
import { BlockList, isIP, type LookupFunction } from 'node:net'

const own = new BlockList()
const IPV4: [string, number][] = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['224.0.0.0', 3],
]
const IPV6: [string, number][] = [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
]
for (const [net, bits] of IPV4) own.addSubnet(net, bits, 'ipv4')
for (const [net, bits] of IPV6) own.addSubnet(net, bits, 'ipv6')

/** Whether an address belongs to this machine or to the network that it stands in. */
const isOwnAddress = (address: string) => own.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')

const REFUSED = 'Adressen im eigenen Netz werden nicht geladen'

/** `ZQ_OWN_NETWORK` names servers there that may be used all the same, such as "nas.local, 192.168.1.5:8080". */
function isNamed({ host, hostname }: URL): boolean {
  const named = (process.env.ZQ_OWN_NETWORK ?? '').split(',').map((name) => name.trim().toLowerCase())
  return named.includes(host) || named.includes(hostname)
}

/** Whether a setting names this server, such as one that answers in place of a service. */
export function isSet({ host }: URL): boolean {
  const servers = Object.entries(process.env).filter(([name]) =>
    /_(BASE|URL|HOST)$|^REFERENCE_UPLOAD/.test(name),
  )
  return servers.some(
    ([, server = '']) => URL.parse(server.replace(/^(?!https?:)/, 'http://'))?.host === host,
  )
}

const lookupOutside: LookupFunction = (hostname, options, answer) =>
  dns.lookup(hostname, options, (error, address, family) => {
    const found = Array.isArray(address) ? address.map((one) => one.address) : [address]
    if (!error && found.some(isOwnAddress)) error = new Error(`${REFUSED}: ${hostname}`)
    answer(error, address, family)
  })

/** Fails for what is no web address or names a machine of the own network by its number. */
function permitOutside(url: URL) {
  if (!/^https?:$/.test(url.protocol)) throw new Error('Das ist kein Link.')
  const address = url.hostname.replace(/^\[|\]$/g, '')
  if (isIP(address) && isOwnAddress(address) && !isNamed(url)) throw new Error(`${REFUSED}: ${url.host}`)
}

/**
 * For requests to addresses that others chose: they must not reach what only answers inside, such as routers and
 * the servers of this machine, also not by a redirect or a name that leads there.
 */
export const outsideOnly = (url: string | URL) =>
  isNamed(new URL(url)) ? { permit: permitOutside } : { permit: permitOutside, lookup: lookupOutside }

/** Likewise for a program that sends its requests itself. */
export async function requireOutside(link: string): Promise<void> {
  const url = new URL(link)
  permitOutside(url)
  if (isNamed(url) || isIP(url.hostname.replace(/^\[|\]$/g, ''))) return
  const found = await dns.promises.lookup(url.hostname, { all: true })
  if (found.some(({ address }) => isOwnAddress(address))) throw new Error(`${REFUSED}: ${url.host}`)
}
