/*
 * Finds and saves the keys of the stock services, which can lie in three places: behind the key
 * status, in memory as given by the account, and in the page's storage. A lookup tries them in
 * that order and stops at the first hit. Saving goes to the host one key at a time, or without a
 * host into the page's storage as one record.
 */
import { storedJson } from '@/common/basics'
import { clock } from '@/common/time'
import { hasKey, setApiKey } from './keyStatus'
import { hostProxy } from './types'

export type StockService = 'pexels' | 'pixabay' | 'freesound' | 'jamendo'

/** The stock services' keys as settings and the account's configuration name them. */
const KEY_FIELDS = {
  pexels: 'pexelsApiKey',
  pixabay: 'pixabayApiKey',
  freesound: 'freesoundApiKey',
  jamendo: 'jamendoClientId',
} as const satisfies Record<StockService, string>

export type StockKeys = Partial<Record<(typeof KEY_FIELDS)[StockService], string>>

const SERVICES = Object.keys(KEY_FIELDS) as StockService[]
export const STOCK_STORAGE_KEY = 'stockMediaSettings'

/** Given by the account after the sign-in; held in memory only. */
let serverStockKeys: StockKeys = {}

export function setServerApiKeys(keys: StockKeys): void {
  serverStockKeys = { ...keys }
  // The log tells only whether each key is there, not what it is.
  const present = Object.fromEntries(SERVICES.map((service) => [service, Boolean(keys[KEY_FIELDS[service]])]))
  console.log('[StockMediaService] Server API keys set:', present)
}

export function clearServerApiKeys(): void {
  serverStockKeys = {}
  console.log('[StockMediaService] Server API keys cleared')
}

const pageStockKeys = (): StockKeys => storedJson(STOCK_STORAGE_KEY) ?? {}

/** The key a request has to carry itself; none when the host adds its own. */
export function stockServiceKey(service: StockService): string | null {
  if (hasKey(service)) return null
  const field = KEY_FIELDS[service]
  // An empty key counts as none here: `||` passes on to the next place, and at last to null.
  return serverStockKeys[field] || pageStockKeys()[field] || null
}

export const isStockServiceConfigured = (service: StockService): boolean =>
  hasKey(service) || stockServiceKey(service) !== null

export async function saveApiKeys(keys: StockKeys): Promise<void> {
  try {
    if (!hostProxy) {
      // Merged over what is stored, so saving one service's key keeps the others.
      localStorage.setItem(STOCK_STORAGE_KEY, JSON.stringify({ ...pageStockKeys(), ...keys }))
      return
    }
    for (const service of SERVICES) {
      const key = keys[KEY_FIELDS[service]]
      // An empty string is handed on too; only a missing field leaves its service untouched.
      if (key !== undefined) await setApiKey(service, key)
    }
  } catch (error) {
    console.error('[StockMediaService] Error saving API keys:', error)
    throw error
  }
}

export function formatDuration(value: number | string): string {
  const seconds = typeof value === 'number' ? value : Number.parseFloat(value)
  // Text that starts with no number parses to NaN and shows as 0:00, as a negative value does;
  // '12.9' goes on as 12.
  if (!Number.isFinite(seconds) || seconds < 0) return '0:00'
  return clock(Math.floor(seconds))
}
