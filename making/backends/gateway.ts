import { getConfig } from '@/making/world/proxy'

const configured = (await getConfig('GATEWAY').catch(() => null)) ?? ''

/** Where the service of the professional runs answers; empty while nobody has set it. */
export const gatewayBaseUrl = (): string => configured
