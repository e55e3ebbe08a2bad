import type { HandlerResult } from '@/common/results'
import { family, job, request } from '../kinds'
import type { FormDataField, SentShare } from './records'

/** What has left of the form, or what came back: text as it arrives. */
export type GatewayNews = SentShare | { text: string }

/** The service that cuts films after a reference. The host knows its address and its key. */
export const gateway = family('gateway:', {
  /** Posts a form. Whatever is answered comes as news while the request is open, whichever its status. */
  post: job<{
    input: { endpoint: string; form: FormDataField[] }
    progress: GatewayNews
    result: { status: number }
  }>(),
  /** Where a run stood, by the key of its request; null for one that nobody knows. */
  readCheckpoint: request<[key: string], unknown>(),
  writeCheckpoint: request<[key: string, record: unknown], HandlerResult>(),
})
