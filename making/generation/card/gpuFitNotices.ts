import { mayFail } from '@/common/basics'
import type { GpuFitWarning } from '@/common/generation'
import { describeTenants } from './tenants'

const TOAST_MS = 10_000

/** What of the background runs tells where a notice belongs. */
export interface RunsSnapshot {
  jobs: readonly { status: string; chatId?: string | null }[]
  focus?: { dashboardChatId?: string | null; editorChatId?: string | null }
}

const ACTIVE = new Set(['running', 'gate', 'awaiting-editor', 'committing', 'waiting'])

export interface GpuNotice {
  id: string
  role: 'system'
  isNotice: true
  content: string
  createdAt: number
}

interface Dependencies {
  gpuFit?: { onWarning(listener: (warning: GpuFitWarning) => void): () => void }
  /** Absent where there are no runs; then every notice is a toast. */
  runs?: () => RunsSnapshot
  /** Adds a line to the chat's running step; false when it has none. */
  noteToRun?: (chatId: string, text: string) => boolean
  addToChat?: (chatId: string, message: GpuNotice, reason: string) => unknown
  toast: (text: string, durationMs: number) => unknown
  now?: () => number
}

/** The chat of the run that works, else the one that the user looks at. */
export function targetChatId({ jobs, focus }: RunsSnapshot): { chatId: string | null; runActive: boolean } {
  const active = jobs.find(({ status, chatId }) => ACTIVE.has(status) && chatId)
  if (active) return { chatId: active.chatId!, runActive: true }
  return { chatId: focus?.dashboardChatId || focus?.editorChatId || null, runActive: false }
}

const WHO: Readonly<Record<string, string>> = { qwen: 'Qwen', comfy: 'die Bild-/Video-Erzeugung' }

export function noticeText(
  { model, problem, rows, blockers }: GpuFitWarning,
  { runActive = false } = {},
): string {
  const text = `⚠ Grafikkarte nicht voll für ${WHO[model] ?? 'ein Modell'}: ${problem}.`
  const run = model === 'qwen' && runActive ? 'Ein laufender Auftrag nutzt die Karte gerade.' : ''
  return [text, run, describeTenants(blockers ?? rows)].filter(Boolean).join(' ')
}

/** Tells the user when a model has to share the card. Answers how to stop that. */
export function startGpuFitNotices({
  gpuFit = globalThis.desktopApi?.gpuFit,
  runs = () => ({ jobs: [] }),
  noteToRun,
  addToChat,
  toast,
  now = Date.now,
}: Dependencies): () => void {
  if (!gpuFit?.onWarning) return () => {}
  const tell = (warning: GpuFitWarning) => {
    const { chatId, runActive } = targetChatId(runs())
    const content = noticeText(warning, { runActive })
    if (!chatId || !addToChat) return void toast(content, TOAST_MS)
    if (noteToRun?.(chatId, content)) return
    const createdAt = now()
    const id = `gpufit_${createdAt}_${Math.random().toString(36).slice(2, 7)}`
    addToChat(chatId, { id, role: 'system', isNotice: true, content, createdAt }, 'gpu-fit')
  }
  return gpuFit.onWarning((warning) => {
    mayFail('[gpuFit] notice failed:', () => tell(warning))
  })
}
