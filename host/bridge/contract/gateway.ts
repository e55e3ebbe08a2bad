import type { HandlerResult } from '@/common/results'
import { job, of, request } from '../kinds'

/** A field of a form: a text, bytes, or a file that the host reads from the disk. */
export type GatewayField =
  | { field: string; value: string }
  | { field: string; fileName: string; type: string; bytes: Uint8Array }
  | { field: string; fileName: string; type: string; path: string }

/** What has left of the form, in bytes, or what came back: text as it arrives. */
export type GatewayNews = { sent: number; total: number } | { text: string }

/** The service that cuts films after a reference. The host knows its address and its key. */
export const gateway = {
  /** Posts a form. Whatever is answered comes as news while the request is open, whichever its status. */
  post: job(
    'gateway:post',
    of<{
      input: { endpoint: string; form: GatewayField[] }
      progress: GatewayNews
      result: { status: number }
    }>(),
  ),
  /** Where a run stood, by the key of its request; null for one that nobody knows. */
  readCheckpoint: request('gateway:readCheckpoint', of<(key: string) => unknown>()),
  writeCheckpoint: request('gateway:writeCheckpoint', of<(key: string, record: unknown) => HandlerResult>()),
}
