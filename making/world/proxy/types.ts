/*
 * Holds what both ways of sending need: the host's proxy, looked up once at load, and the shapes
 * of a streamed request and its answer.
 */
import type { ApiAnswer, ApiProxyRequest, DesktopApi } from '@/host/bridge'

export interface StreamRequest
  extends Pick<ApiProxyRequest, 'service' | 'url' | 'method' | 'headers' | 'body'> {
  onChunk: (text: string) => void
  onEnd?: () => void
  onError?: (message: string) => void
}

export type StreamAnswer = ApiAnswer & { cancel: () => void }

/** Absent in a plain browser; decided once. */
export const hostProxy: DesktopApi['apiProxy'] | undefined = globalThis.desktopApi?.apiProxy

/**
 * Text passes unchanged, and `{ a: 1 }` becomes '{"a":1}'.
 */
export const bodyText = (body: string | object | undefined): string | undefined =>
  typeof body === 'object' ? JSON.stringify(body) : body
