import { serverChanges } from '@/making/model'
import { getConfig } from '@/making/world/proxy'

let configured = ''

/** Asks the host anew. */
export async function readGatewayBaseUrl(): Promise<string> {
  configured = (await getConfig('GATEWAY').catch(() => null)) ?? ''
  return configured
}

await readGatewayBaseUrl()
// The user may name another one at any time.
serverChanges.subscribe(() => void readGatewayBaseUrl())

/** Where the service of the professional runs answers; empty while nobody has set it. */
export const gatewayBaseUrl = (): string => configured
