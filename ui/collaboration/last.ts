import { jsonOrNull, mayFail } from '@/common/basics'
import type { CollabOperation, SharedContent } from '@/common/collaboration'
import { openKeptTexts } from '@/ui/shell/storage'

/** What a project's last session has left on this computer. */
export interface Last {
  /** What the project was when its session was left. */
  mark?: string
  /** Own edits that were promised to follow, and what they were made on: they go into the session that comes next. */
  waiting?: { common: SharedContent; operations: CollabOperation[] }
}

// A film can be larger than all that `localStorage` holds.
const opened = () => (texts ??= openKeptTexts('zq-sessions'))
let texts: ReturnType<typeof openKeptTexts> | undefined

export const lastOf = async (folder: string): Promise<Last> =>
  (await mayFail('[collaboration]', async () => jsonOrNull<Last>(await (await opened()).get(folder)))) ?? {}

export const keepLast = (folder: string, last: Last) =>
  void mayFail('[collaboration]', async () =>
    (await opened()).write(new Map([[folder, JSON.stringify(last)]])),
  )
