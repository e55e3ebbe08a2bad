import type { HandlerResult, ListResult } from '@/common/results'
import { family, request } from '../kinds'
import type { OpenRecord } from './records'

/** What people keep of runs, to begin again from it. */

export interface LibraryFile {
  role: string
  path: string
  uploadName?: string
}

export interface LibraryItemDraft {
  kind: string
  name: string
  payload?: unknown
  reference?: unknown
  targets?: unknown
  files?: LibraryFile[]
  thumbnail?: string | null
  summary?: unknown
  source?: unknown
  project?: unknown
}

export interface LibraryItem extends OpenRecord {
  id: string
  kind: string
  name: string
}

export const library = family('library:', {
  save: request<[item: LibraryItemDraft], HandlerResult<{ item: LibraryItem }>>(),
  list: request<[opts?: { kind?: string }], ListResult<{ items: LibraryItem[] }>>(),
  get: request<[id: string], HandlerResult<{ item: LibraryItem }>>(),
  readPayload: request<
    [id: string, opts?: { which?: 'payload' | 'reference' | 'targets' | 'summary' }],
    HandlerResult<{ text: string }>
  >(),
  rename: request<[id: string, name: string], HandlerResult<{ item: LibraryItem }>>(),
  attachFile: request<[id: string, file: LibraryFile], HandlerResult<{ item: LibraryItem }>>(),
  delete: request<[id: string], HandlerResult<{ deleted: boolean }>>(),
  /** Keeps a part of a finished run: "style" unless named, or "plan", "reference", "target", "target-2". */
  pendingSave: request<[id: string, text: string, part?: string], HandlerResult<{ kept: boolean }>>(),
  pendingRead: request<[id: string, part?: string], HandlerResult<{ text: string | null }>>(),
  /** All that is kept of the runs, unless one part is named. */
  pendingDelete: request<[ids: string | string[], part?: string], HandlerResult<{ deleted: boolean }>>(),
})
