import type { HandlerResult, ListResult } from '@/common/results'
import { of, request } from '../kinds'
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

export const library = {
  save: request('library:save', of<(item: LibraryItemDraft) => HandlerResult<{ item: LibraryItem }>>()),
  list: request('library:list', of<(opts?: { kind?: string }) => ListResult<{ items: LibraryItem[] }>>()),
  get: request('library:get', of<(id: string) => HandlerResult<{ item: LibraryItem }>>()),
  readPayload: request(
    'library:readPayload',
    of<
      (
        id: string,
        opts?: { which?: 'payload' | 'reference' | 'targets' | 'summary' },
      ) => HandlerResult<{ text: string }>
    >(),
  ),
  rename: request('library:rename', of<(id: string, name: string) => HandlerResult<{ item: LibraryItem }>>()),
  attachFile: request(
    'library:attachFile',
    of<(id: string, file: LibraryFile) => HandlerResult<{ item: LibraryItem }>>(),
  ),
  delete: request('library:delete', of<(id: string) => HandlerResult<{ deleted: boolean }>>()),
  /** Keeps a part of a finished run: "style" unless named, or "plan", "reference", "target", "target-2". */
  pendingSave: request(
    'library:pendingSave',
    of<(id: string, text: string, part?: string) => HandlerResult<{ kept: boolean }>>(),
  ),
  pendingRead: request(
    'library:pendingRead',
    of<(id: string, part?: string) => HandlerResult<{ text: string | null }>>(),
  ),
  /** All that is kept of the runs, unless one part is named. */
  pendingDelete: request(
    'library:pendingDelete',
    of<(ids: string | string[], part?: string) => HandlerResult<{ deleted: boolean }>>(),
  ),
}
