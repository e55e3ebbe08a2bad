/** Open services by their hosts; `ZQ_WIKIPEDIA_BASE` and so on name a server that answers in place of one. */
const OPEN_SERVICES: Readonly<Record<string, string>> = {
  'en.wikipedia.org': 'WIKIPEDIA',
  'de.wikipedia.org': 'WIKIPEDIA_DE',
  'commons.wikimedia.org': 'COMMONS',
  'upload.wikimedia.org': 'WIKIMEDIA_FILES',
  'world.openfoodfacts.org': 'OPENFOODFACTS',
  'api.openverse.org': 'OPENVERSE',
  'duckduckgo.com': 'DUCKDUCKGO',
  'html.duckduckgo.com': 'DUCKDUCKGO',
}

/** Where a request to an open service goes: there, or to the server that is set in its place. */
export function placeOf(address: string): string {
  const url = URL.parse(address)
  const service = url && Object.hasOwn(OPEN_SERVICES, url.hostname) ? OPEN_SERVICES[url.hostname] : undefined
  const base = service && process.env[`ZQ_${service}_BASE`]?.trim().replace(/\/+$/, '')
  return base ? `${base}${url!.pathname}${url!.search}` : address
}
