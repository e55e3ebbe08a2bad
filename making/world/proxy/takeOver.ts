import { jsonOrNull } from '@/common/basics'
import { storedBrowserKeys } from './browserKeys'
import { setApiKey } from './keyStatus'
import { STOCK_STORAGE_KEY, type StockKeys, saveApiKeys } from './stockKeys'
import { hostProxy } from './types'

/** Keys that once lay open in the page's storage move into the host's sealed one. */
export async function takeOverBrowserKeys(): Promise<void> {
  if (!hostProxy) return
  for (const { service, storageKey, value } of storedBrowserKeys()) {
    // A key that the user entered since then counts.
    if (!(await hostProxy.hasKey(service))) await setApiKey(service, value)
    localStorage.removeItem(storageKey)
  }
  const stock = localStorage.getItem(STOCK_STORAGE_KEY)
  if (stock === null) return
  await saveApiKeys(jsonOrNull<StockKeys>(stock) ?? {})
  localStorage.removeItem(STOCK_STORAGE_KEY)
}
