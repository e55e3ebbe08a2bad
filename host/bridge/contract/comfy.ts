import type { LocalModelId } from '@/common/generation'

/** Faster, or right for pictures that the faster mode leaves black. */
export type AttentionMode = 'sage' | 'pytorch'

/** The generation server's installation, as it lies on the disk. */
export interface ComfyInspection {
  installed: boolean
  root: string
  baseUrl: string
  models: Record<LocalModelId, 'ready' | 'downloading' | 'missing'>
}

export interface ComfyServerStatus extends ComfyInspection {
  running: boolean
  starting: boolean
  /** Absent until the first start. */
  error?: string | null
  /** We started it, and end it when we quit. */
  ownedByUs: boolean
  attention: AttentionMode | null
}

export type ComfyStart = ComfyServerStatus | (ComfyInspection & { running: false; error: string })

export interface AttentionAnswer {
  mode: AttentionMode | null
  changed: boolean
  /** Somebody else's server keeps its mode. */
  foreign?: boolean
}
