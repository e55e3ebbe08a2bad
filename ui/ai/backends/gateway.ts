import { getConfig } from '@/making/world/proxy'

interface Gateway {
  baseUrl: string
  apiKey: string
}

/** A page that is shipped holds no keys: it asks the host, whose environment has them. */
async function configuredGateway(): Promise<Gateway> {
  const apiKey = (import.meta.env?.DEV && import.meta.env.VITE_MGW_API_KEY) || ''
  if (apiKey) return { baseUrl: import.meta.env.VITE_MGW_BASE_URL ?? '', apiKey }
  const setting = globalThis.desktopApi && (await getConfig('GATEWAY').catch(() => null))
  return setting ? JSON.parse(setting) : { baseUrl: '', apiKey: '' }
}

const configured = await configuredGateway()
const remote = () => globalThis.desktopApi?.remote?.config ?? null

/** Where the service of the professional runs answers; empty while nobody has set it. */
export const gatewayBaseUrl = (): string => remote()?.baseUrl || configured.baseUrl
export const gatewayApiKey = (): string => remote()?.apiKey || configured.apiKey
