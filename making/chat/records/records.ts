import { attempt, isRecord } from '@/common/basics'
import { trimAgentConversation } from '@/making/agent'
import type { ChatModeId } from '@/making/chat/modes'
import { RUN_KEY, subscribeChatRemoval, writeText } from '@/making/chat/storage'
import type { ChatRunRecord, PendingAutoRef, PendingProRef } from './types'

export const RUN_INTERRUPTED_TEXT = 'Durch den Neustart der App unterbrochen'

const records = new Map<string, ChatRunRecord>()
subscribeChatRemoval((chatId) => void records.delete(chatId))
let runs = 0

/** As the next run will read it: whole answers of tools would fill the storage. */
const storedConversation = ({ conversation }: ChatRunRecord) =>
  conversation && attempt(() => JSON.parse(JSON.stringify(trimAgentConversation(conversation))))

function write(record: ChatRunRecord): ChatRunRecord {
  const put = (conversation: unknown) =>
    attempt(() => {
      writeText(RUN_KEY + record.chatId, JSON.stringify({ ...record, conversation }))
      return true
    })
  const conversation = storedConversation(record)
  if (!put(conversation) && conversation) put(null)
  return record
}

function keep(record: ChatRunRecord): ChatRunRecord {
  records.set(record.chatId!, record)
  return write(record)
}

/** An interrupted automatic video stays within reach through any number of other requests. */
export function pendingAutoOf(record?: ChatRunRecord | null): PendingAutoRef | null {
  if (!record) return null
  const { autoRunId, mode, status, prompt, projectPath, pendingAuto } = record
  // The assistant's own film stands there with its whole order.
  if (!autoRunId || status === 'done' || mode === 'standard') return pendingAuto ?? null
  return { autoRunId, prompt: prompt || '', projectPath: projectPath || null }
}

/** An interrupted cut stays as well, as long as nothing but the assistant is asked for something. */
function pendingProOf(record: ChatRunRecord | null): PendingProRef | null {
  if (record?.mode === 'standard') return record.autoRunId ? null : (record.pendingPro ?? null)
  if (record?.mode !== 'pro' || record.status === 'done') return null
  return { prompt: record.prompt, projectPath: record.projectPath }
}

interface NewRun {
  chatId: string
  mode: ChatModeId
  prompt: string
  projectPath?: string | null
}

export function startChatRun(run: NewRun): ChatRunRecord {
  const { chatId, mode, prompt, projectPath = null } = run
  const now = Date.now()
  const last = getChatRun(chatId)
  return keep({
    id: `run_${now}_${++runs}`,
    chatId,
    mode,
    prompt,
    startedAt: now,
    endedAt: null,
    status: 'running',
    conversation: null,
    autoRunId: null,
    pendingAuto: mode === 'auto' ? null : pendingAutoOf(last),
    pendingPro: mode === 'standard' ? pendingProOf(last) : null,
    projectPath,
    detachedProject: null,
    summary: null,
    error: null,
  })
}

export function patchChatRun(chatId: string, fields: Partial<ChatRunRecord>): ChatRunRecord | null {
  const record = records.get(chatId)
  return record ? keep({ ...record, ...fields }) : null
}

type RunEnd = Partial<
  Pick<ChatRunRecord, 'status' | 'conversation' | 'film' | 'summary' | 'error' | 'isDeclined'>
>

/** Fields that are left out stay as they were. */
export function finishChatRun(
  chatId: string,
  { status = 'done', ...end }: RunEnd = {},
  /** The record as the run began: others may have been asked something while it waited for its user. */
  own?: ChatRunRecord,
): ChatRunRecord | null {
  const given = Object.fromEntries(Object.entries(end).filter(([, value]) => value !== undefined))
  const last = records.get(chatId)
  const again = own && last && last.id !== own.id && { ...own, ...besides(last) }
  return patchChatRun(chatId, { ...again, ...given, status, endedAt: Date.now() })
}

/** What was noted of a long run while the chat's record was that of another request. */
const besides = ({ chatId, autoRunId, pendingAuto, detachedProject }: ChatRunRecord) => ({
  chatId,
  autoRunId: autoRunId ?? pendingAuto?.autoRunId ?? null,
  detachedProject,
})

export const getChatRun = (chatId?: string | null): ChatRunRecord | null =>
  (chatId && records.get(chatId)) || loadChatRun(chatId)

/** Of an earlier start; what ran then was interrupted. */
function loadChatRun(chatId?: string | null): ChatRunRecord | null {
  if (!chatId) return null
  const stored = attempt(() => JSON.parse(localStorage.getItem(RUN_KEY + chatId) ?? 'null') as unknown)
  if (!isRecord(stored) || stored.chatId !== chatId) return null
  const conversation = Array.isArray(stored.conversation) ? stored.conversation : null
  const record = { ...stored, conversation } as unknown as ChatRunRecord
  records.set(chatId, record)
  if (record.status !== 'running') return record
  const endedAt = record.endedAt ?? Date.now()
  return keep({ ...record, status: 'stopped', endedAt, error: RUN_INTERRUPTED_TEXT })
}

export function moveChatRun(from?: string | null, to?: string | null): ChatRunRecord | null {
  if (!from || !to || from === to) return getChatRun(to)
  const record = getChatRun(from)
  if (!record) return null
  records.delete(from)
  attempt(() => localStorage.removeItem(RUN_KEY + from))
  return keep({ ...record, chatId: to })
}
