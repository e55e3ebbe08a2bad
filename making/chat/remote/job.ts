import type { StoredAttachment } from '../messages'
import type { ChatModeId, ChatTypeId } from '../modes'

const ORDER_KEY = 'videoeditor_auto_brief'
/** Choices of this device that a run on the PC follows. */
export const REMOTE_JOB_STORED_KEYS = [
  ORDER_KEY,
  'videoeditor_full_analysis',
  'videoeditor_analysis_engine',
  'videoeditor_agent_review',
  'videoeditor_voicestudio_rotation',
] as const

export const remoteJobSettings = ({
  chatType,
  aiVideos,
  order,
}: {
  chatType?: ChatTypeId | null
  aiVideos: boolean
  /** Of a film: the form may serve another one by now. */
  order: object | null
}) => ({
  chat: { chatType: chatType ?? null, aiVideos },
  stored: {
    ...Object.fromEntries(REMOTE_JOB_STORED_KEYS.map((key) => [key, localStorage.getItem(key)])),
    ...(order && { [ORDER_KEY]: JSON.stringify(order) }),
  } as Record<string, string | null>,
})

export type RemoteSource = { path: string; name: string | null } | { url: string; name: null }

type Attached = Pick<StoredAttachment, 'sourcePath' | 'sourceUrl' | 'fileName'>

/** How a video reaches the PC: it follows links itself. */
export function remoteSourceOf(attached?: Attached | null): RemoteSource | null {
  const { sourcePath: path, sourceUrl: url, fileName } = attached ?? {}
  if (url && (/^https?:/i.test(url) || !path)) return { url, name: null }
  return path ? { path, name: fileName || path.split(/[\\/]/).at(-1) || null } : null
}

export interface RemoteJob {
  prompt: string
  mode: ChatModeId
  /** Questions before a cut are answered by the run itself. */
  auto: boolean
  /** The PC goes on in the chat that it keeps for this key. */
  chatKey: string
  reference: RemoteSource | null
  targets: RemoteSource[]
  settings: ReturnType<typeof remoteJobSettings>
}
