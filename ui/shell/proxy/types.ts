import type { DesktopApi } from '@/host/bridge'

export interface FormDataField {
  field: string
  /** Text, or the bytes of a file. */
  value: string | Uint8Array
  filename?: string
  contentType?: string
}

/** One request to an outside service; the host adds that service's key. */
export interface ApiProxyRequest {
  /** Without it no key is added. */
  service?: string
  url: string
  method?: string
  headers?: Record<string, string>
  body?: string | object
  /** "json" gives the text when it is not JSON, "arraybuffer" the bytes. */
  responseType?: 'json' | 'text' | 'arraybuffer'
  /** A form in place of `body`. */
  formDataFields?: FormDataField[]
  /** Bytes in place of `body`. */
  rawBody?: Uint8Array | number[]
}

export interface ApiAnswer<Body = unknown> {
  status: number
  headers: Record<string, string>
  body: Body
  /** Nobody answered; `errorCode` is the system's. */
  transportError?: true
  errorCode?: string | null
}

export interface StreamRequest {
  service?: string
  url: string
  method?: string
  headers?: Record<string, string>
  body?: string | object
  onChunk: (text: string) => void
  onEnd?: () => void
  onError?: (message: string) => void
}

export type StreamAnswer = ApiAnswer & { cancel: () => void }

/** Absent in a plain browser; decided once. */
export const hostProxy: DesktopApi['apiProxy'] | undefined = globalThis.desktopApi?.apiProxy

export const bodyText = (body: string | object | undefined): string | undefined =>
  typeof body === 'object' ? JSON.stringify(body) : body
