import { isRecord } from '@/common/basics'
import { isMessage } from '@/common/media'
import type { ApiAnswer, ApiProxyRequest } from '@/host/bridge'
import { apiRequest, hasKey, type UploadWatch } from '@/making/world/proxy'
import {
  JobFailedError,
  loadMedia,
  MissingKeyError,
  NoResultError,
  ServiceError,
} from '@/making/world/services'

export const bodyText = (body: unknown): string => (typeof body === 'string' ? body : JSON.stringify(body))

interface ServiceSettings {
  /** Its name at the key proxy. */
  service: string
  /** As people know it. */
  label: string
  base: string
  /** Said where no key is set, unless it is what most say. */
  noKey?: string
  headers?: Record<string, string>
}

export type CloudAnswer<Body> = ApiAnswer<Body> & { isOk: boolean }

export type Call = Omit<ApiProxyRequest, 'service' | 'url'> & {
  /** Asks without a key, for what a service gives to everybody. */
  isOpen?: boolean
}

/** What all clients of a service share: its address, its key and how it fails. */
export function cloudService({ service, label, base, noKey, headers }: ServiceSettings) {
  let home: string | undefined
  /** The message may be the service's own, and anything but a text. */
  const fail = (message: unknown, { status, body }: Partial<ApiAnswer> = {}) =>
    new ServiceError(label, typeof message === 'string' ? message : `${label} refused`, status, body)

  async function request<Body = unknown>(
    path: string,
    { isOpen, ...call }: Call = {},
    watch?: UploadWatch,
  ): Promise<CloudAnswer<Body>> {
    if (!isOpen && !hasKey(service))
      throw new MissingKeyError(label, noKey ?? `Configure your ${label} API key in Settings`)
    const url = /^https?:/.test(path) ? path : base + path
    const outgoing = {
      ...call,
      ...(!isOpen && { service }),
      url,
      ...((headers || call.headers) && { headers: { ...headers, ...call.headers } }),
    }
    const answer = await apiRequest<Body>(outgoing, watch)
    home = answer.from
    const isOk = answer.status >= 200 && answer.status <= 299
    // Half an answer, or the page of a network that wants a login, is no word of the service.
    if (isOk && (call.responseType ?? 'json') === 'json' && !isRecord(answer.body))
      return { ...answer, status: 502, isOk: false }
    return { ...answer, isOk }
  }

  /** Where a result lies by the service's own words: out there, or where it runs itself, and in no file of the user. */
  function addressIn(said: unknown): string {
    const url = typeof said === 'string' ? URL.parse(said) : null
    if (url?.protocol === 'https:' || (url && url.origin === home)) return url.href
    throw new NoResultError(label, `${label} returned no address of a file`)
  }

  return {
    base,
    fail,
    addressIn,
    /** By what a job is asked for later. */
    idIn(said: unknown): string {
      if (said && typeof said === 'string') return said
      throw new NoResultError(label, `${label} returned no job`)
    },
    /** What became of a job that the service has ended. */
    failedJob: (message: string) => new JobFailedError(label, message),
    request,
    isAvailable: () => hasKey(service),
    post: <Body = unknown>(path: string, body: object) =>
      request<Body>(path, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body }),
    /** A finished file, wherever the service keeps it; no key goes along. */
    async download(address: unknown, refused: (status: number | string) => string): Promise<Blob> {
      const answer = await loadMedia(addressIn(address))
      if (answer.ok) return answer.blob
      throw fail(refused(answer.status))
    },
  }
}

/** A result in memory; the caller owns it and its address. */
export interface MediaResult {
  url: string
  blob: Blob
}

export const inMemory = (blob: Blob): MediaResult => ({ url: URL.createObjectURL(blob), blob })

export function blobOf(answer: ApiAnswer, usualType: string): Blob {
  const bytes = new Uint8Array(answer.body as ArrayLike<number>)
  if (isMessage(bytes)) throw new ServiceError('Der Dienst', 'The service returned no media')
  const type = answer.contentType || answer.headers['content-type'] || usualType
  return new Blob([bytes], { type })
}

/** The options with a default for each that is missing, empty or 0. */
export function withDefaults<Defaults extends object, Options extends object>(
  defaults: Defaults,
  options: Options,
): Omit<Options, keyof Defaults> & Defaults {
  const given = Object.entries(options).filter(([name, value]) => value || !(name in defaults))
  return { ...defaults, ...Object.fromEntries(given) } as Omit<Options, keyof Defaults> & Defaults
}
