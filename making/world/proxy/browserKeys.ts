/** Where a plain browser keeps a service's key, and the header or parameter that carries it. */
interface BrowserKey {
  storageKey: string
  header?: string
  prefix?: string
  param?: string
}

const bearer = { header: 'Authorization', prefix: 'Bearer ' }

const BROWSER_KEYS: Readonly<Record<string, BrowserKey>> = {
  openai: { storageKey: 'videoeditor_openai_key', ...bearer },
  stability: { storageKey: 'videoeditor_stability_key', ...bearer },
  bfl: { storageKey: 'videoeditor_bfl_key', header: 'x-key' },
  elevenlabs: { storageKey: 'videoeditor_elevenlabs_key', header: 'xi-api-key' },
  runway: { storageKey: 'videoeditor_runway_key', ...bearer },
  assemblyai: { storageKey: 'videoeditor_assemblyai_key', header: 'Authorization' },
  heygen: { storageKey: 'videoeditor_heygen_key', header: 'X-Api-Key' },
  sync: { storageKey: 'videoeditor_sync_key', ...bearer },
  huggingface: { storageKey: 'videoeditor_huggingface_key', ...bearer },
  fal: { storageKey: 'videoeditor_fal_key', header: 'Authorization', prefix: 'Key ' },
  replicate: { storageKey: 'videoeditor_replicate_key', ...bearer },
  revai: { storageKey: 'videoeditor_revai_key', ...bearer },
  googleCloud: { storageKey: 'videoeditor_google_key', param: 'key' },
  twelvelabs: { storageKey: 'videoeditor_twelvelabs_key', ...bearer },
  pollinations: { storageKey: 'videoeditor_pollinations_key', param: 'key' },
  kling: { storageKey: 'videoeditor_kling_key', ...bearer },
  luma: { storageKey: 'videoeditor_luma_key', ...bearer },
  pika: { storageKey: 'videoeditor_pika_key', ...bearer },
  removebg: { storageKey: 'videoeditor_removebg_key', header: 'X-Api-Key' },
  mubert: { storageKey: 'videoeditor_mubert_key', ...bearer },
}

const keyOf = (service: string | undefined) =>
  service && Object.hasOwn(BROWSER_KEYS, service) ? BROWSER_KEYS[service] : undefined

export const hasBrowserKey = (service: string): boolean => {
  const entry = keyOf(service)
  return entry !== undefined && Boolean(localStorage.getItem(entry.storageKey))
}

export const browserKeyStatus = (): Record<string, boolean> =>
  Object.fromEntries(Object.keys(BROWSER_KEYS).map((service) => [service, hasBrowserKey(service)]))

export function browserKeyHeader(service: string | undefined): Record<string, string> {
  const entry = keyOf(service)
  const key = entry?.header && localStorage.getItem(entry.storageKey)
  return entry?.header && key ? { [entry.header]: `${entry.prefix ?? ''}${key}` } : {}
}

/** The address with the key in it, for services that look for it there. */
export function browserKeyedAddress(service: string | undefined, url: string): string {
  const entry = keyOf(service)
  const key = entry?.param && localStorage.getItem(entry.storageKey)
  return key ? `${url}${url.includes('?') ? '&' : '?'}${entry.param}=${encodeURIComponent(key)}` : url
}

export const storedBrowserKeys = () =>
  Object.entries(BROWSER_KEYS).flatMap(([service, { storageKey }]) => {
    const value = localStorage.getItem(storageKey)
    return value ? [{ service, storageKey, value }] : []
  })
