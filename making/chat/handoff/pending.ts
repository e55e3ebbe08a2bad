import { isRecord } from '@/common/basics'
import { type ChatModeId, isChatMode } from '../modes'
import { areComplete, type ProAttachments } from './attachments'

type KeyValues = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

/** Of older versions, which kept one for all chats; read, never written. */
const OLDER_KEY = 'zq_pending_auto_run'
const keyOf = (chatId: string) => `${OLDER_KEY}:${chatId}`

interface PendingAutoRun {
  chatId: string
  prompt: string
  mode?: ChatModeId
  at: number
  shown?: true
  clips?: ProAttachments
}

interface NewPendingRun {
  chatId: string
  prompt: string
  mode?: ChatModeId
  at?: number
  clips?: ProAttachments | null
  /** The request stands in the chat already. */
  shown?: boolean
}

/** Leaves a request for a chat that opens in another view. False when it could not be left there. */
export function savePendingAutoRun(storage: KeyValues | null | undefined, run: NewPendingRun): boolean {
  const { chatId, prompt, mode = 'auto', at = Date.now(), clips = null, shown = false } = run
  if (!storage || !chatId || typeof prompt !== 'string') return false
  if (mode === 'pro' && !areComplete(clips)) return false
  const record: PendingAutoRun = {
    chatId,
    prompt,
    mode,
    at,
    ...(shown && { shown }),
    ...(mode === 'pro' && { clips: clips! }),
  }
  try {
    storage.setItem(keyOf(chatId), JSON.stringify(record))
    return true
  } catch {
    return false
  }
}

function readPending(storage: KeyValues, key: string): PendingAutoRun | null {
  try {
    const text = storage.getItem(key)
    if (!text) return null
    let record: unknown = null
    try {
      record = JSON.parse(text)
    } catch {
      // Broken text is removed below.
    }
    if (isRecord(record) && typeof record.prompt === 'string') return record as unknown as PendingAutoRun
    storage.removeItem(key)
  } catch {
    // Without a storage nothing waits.
  }
  return null
}

function findPending(storage: KeyValues | null | undefined, chatId: string | null | undefined) {
  if (!storage || !chatId) return null
  for (const key of [keyOf(chatId), OLDER_KEY]) {
    const record = readPending(storage, key)
    if (record?.chatId === chatId) return { key, record }
  }
  return null
}

type Waiting = [storage: KeyValues | null | undefined, chatId: string | null | undefined]

export const pendingAutoRunMode = (...where: Waiting): ChatModeId | null => {
  const found = findPending(...where)
  return found && (found.record.mode || 'auto')
}

export const hasPendingAutoRun = (...where: Waiting): boolean => findPending(...where) !== null

interface TakenRun {
  prompt: string
  mode: ChatModeId
  shown?: true
  clips?: ProAttachments
}

/** Whatever comes of it, the request doesn't wait any more. */
export function takePendingAutoRun(...where: Waiting): TakenRun | null {
  const found = findPending(...where)
  if (!found) return null
  try {
    where[0]!.removeItem(found.key)
  } catch {
    // It was readable a moment ago.
  }
  const { prompt, mode, shown, clips } = found.record
  const known = isChatMode(mode) ? mode : 'auto'
  if (known === 'pro' && !areComplete(clips)) return null
  return { prompt, mode: known, ...(shown && { shown }), ...(known === 'pro' && { clips: clips! }) }
}
