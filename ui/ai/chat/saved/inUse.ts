import { isRecord } from '@/common/basics'
import { attachedVideos } from '@/making/chat/notes'
import type { SavedItem } from '@/making/chat/saved'
import { loadChatMessages } from '@/making/chat/storage'
import { isActiveRunStatus, runRegistry } from '@/making/runs'

/** Whether a run still reads what the item holds: it came along with the run's request, or into its order. */
export async function isInUse({ id }: SavedItem): Promise<boolean> {
  const active = runRegistry.getSnapshot().jobs.filter(({ status }) => isActiveRunStatus(status))
  const isMarked = ({ saved }: { saved?: unknown }) => isRecord(saved) && saved.id === id
  if (active.some(({ chatId }) => attachedVideos(loadChatMessages(chatId)).some(isMarked))) return true
  if (!active.some(({ kind }) => kind === 'auto')) return false
  const { autoBrief } = await import('@/making/auto')
  return autoBrief.get().reference?.saved?.id === id
}
