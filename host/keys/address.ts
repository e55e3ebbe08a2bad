import { serviceEntry } from '@/common/services'
import { gatewayAddress } from './gateway'

/** `ZQ_OPENAI_BASE` names a server that answers in place of the service, with the same paths. */
function ownBase(service: string): string | undefined {
  if (service === 'gateway') return gatewayAddress() || undefined
  const name = serviceEntry(service)?.aliasOf ?? service
  return (
    process.env[`ZQ_${name.toUpperCase().replace(/-/g, '_')}_BASE`]?.trim().replace(/\/+$/, '') || undefined
  )
}

const isBelow = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`)

/** Where a request may take the service's key; null for all addresses that are not the service's. */
export function keyedAddress(service: string, url: string): string | null {
  const { protocol, hostname, pathname, search } = new URL(url)
  const base = ownBase(service)
  if (base && url.startsWith(`${base}/`)) return url
  const isService = serviceEntry(service)?.hosts.some((domain) => isBelow(hostname, domain))
  if (!isService || protocol !== 'https:') return null
  return base ? `${base}${pathname}${search}` : url
}
