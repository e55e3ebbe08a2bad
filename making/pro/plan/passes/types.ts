import type { MediaItem } from '@/common/project'
import type { SpokenWord } from '@/making/pro/captions'
import type { Cut } from '../laying'
import type { RunProject } from '../project'
import type { RunPlanInput } from '../types'

/** What is spoken in the sources of a run, in their order. */
export interface SpokenLists {
  lists: readonly (readonly SpokenWord[] | null | undefined)[]
  error: string | null
}

export interface PassWork {
  project: RunProject
  input: RunPlanInput
  lowering: Cut['lowering']
  sources: readonly MediaItem[]
  narration: MediaItem | null
  spoken: SpokenLists
  captionRequest: Record<string, unknown> | null
  /** For the user. */
  report: string[]
  /** Lines of the plan without effect. */
  unapplied: string[]
}

export interface Pass {
  name: string
  /** What the user reads when it fails; without one only the log says so. */
  onFailure?(reason: string, work: PassWork): void
  /** The run ends with it. */
  isNeeded?: true
  run(work: PassWork): Promise<void>
}
