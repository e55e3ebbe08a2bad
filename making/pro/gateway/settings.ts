import { getConfig, hasKeyAsync } from '@/making/world/proxy'

/** Where the gateway answers; fails while address or key are missing. */
export async function gatewayBase(): Promise<string> {
  const base = await getConfig('GATEWAY')
  if (!base) throw new Error('VITE_MGW_BASE_URL not set')
  if (!(await hasKeyAsync('gateway'))) throw new Error('VITE_MGW_API_KEY not set')
  return base
}
