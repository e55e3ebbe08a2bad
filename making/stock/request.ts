import { isRecord } from '@/common/basics'
import {
  apiRequest,
  isStockServiceConfigured,
  type StockService,
  stockServiceKey,
} from '@/making/world/proxy'
import { explainFailure, ServiceError } from '@/making/world/services'

interface ServiceFacts {
  name: string
  /** What the service calls its key. */
  keyName: string
  base: string
  /** Where a key goes that the page has to add itself. */
  header?: string
  param?: string
}

/** `ZQ_PEXELS_BASE` and the like lead the host to another server with the same paths. */
const SERVICES: Readonly<Record<StockService, ServiceFacts>> = {
  pexels: { name: 'Pexels', keyName: 'API key', base: 'https://api.pexels.com', header: '' },
  pixabay: { name: 'Pixabay', keyName: 'API key', base: 'https://pixabay.com/api', param: 'key' },
  freesound: { name: 'Freesound', keyName: 'API key', base: 'https://freesound.org/apiv2', header: 'Token ' },
  jamendo: {
    name: 'Jamendo',
    keyName: 'Client ID',
    base: 'https://api.jamendo.com/v3.0',
    param: 'client_id',
  },
}

type Query = Record<string, string | number>

const isGood = (status: number) => status >= 200 && status < 300

/** What Jamendo tells in an answer that counts as a good one, and others by its status. */
interface Told {
  headers?: { status?: string; code?: number; error_message?: string }
}
const TOLD_BY_CODE: Readonly<Record<number, number>> = { 5: 401, 6: 429, 11: 403 }

function withRefusal<Answer extends { status: number; body: unknown }>(answer: Answer): Answer {
  // The page of a network that wants a login is no search without hits.
  if (isGood(answer.status) && !isRecord(answer.body)) return { ...answer, status: 502 }
  const { status = 'success', code = 0, error_message: body } = (answer.body as Told | null)?.headers ?? {}
  return status === 'success' ? answer : { ...answer, status: TOLD_BY_CODE[code] ?? 400, body }
}

/** A request with the key that counts now: the host's own, else the one that the page has. */
async function stockRequest<Body>(service: StockService, path: string, query: Query) {
  const { base, header, param } = SERVICES[service]
  const values = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  const key = stockServiceKey(service)
  if (key && param) values.push(`${param}=${encodeURIComponent(key)}`)
  const headers = key && header !== undefined ? { Authorization: header + key } : undefined
  const url = `${base}${path}?${values.join('&')}`
  return withRefusal(await apiRequest<Body>({ ...(!key && { service }), url, headers }))
}

/** The answer of a service to a search; fails with a sentence that names the service. */
export async function askService<Body>(service: StockService, path: string, query: Query): Promise<Body> {
  const { name, keyName } = SERVICES[service]
  if (!isStockServiceConfigured(service))
    throw new Error(`${name} ${keyName} not configured. Configure API key in Settings`)
  const { status, body } = await stockRequest<Body>(service, path, query)
  if (!isGood(status))
    throw new Error(explainFailure(new ServiceError(name, `${name} API error: ${status}`, status, body)))
  return body
}

const CHECKS: Readonly<Record<StockService, [path: string, query: Query]>> = {
  pexels: ['/v1/curated', { per_page: 1 }],
  // It refuses to give fewer than three.
  pixabay: ['/', { q: 'test', per_page: 3 }],
  freesound: ['/search/text/', { query: 'test', page_size: 1 }],
  jamendo: ['/tracks/', { format: 'json', limit: 1 }],
}

export async function validateApiKey(service: StockService): Promise<boolean> {
  if (!Object.hasOwn(CHECKS, service)) return false
  const answer = await stockRequest(service, ...CHECKS[service]).catch(() => null)
  return answer !== null && isGood(answer.status)
}
