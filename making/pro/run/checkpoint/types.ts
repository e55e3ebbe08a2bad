import type { SavedPlan } from '@/making/chat/saved'
import type { DirectorMove, DirectorState } from '../director'
import type { SpokenText } from '../turns/spoken'
import type { ProBuiltCut, ProWaveInput } from '../wave'

export type PlanMaterial = Pick<
  ProWaveInput,
  'sourceFiles' | 'sourceUrls' | 'uploadNames' | 'narrationMedia' | 'captionRequestFallback'
>

/** Where a run stands: what would otherwise have to be found out and paid for again. */
export interface ProCheckpoint {
  v: 1
  key: string
  savedAt: number
  phase: 'narration' | 'planned' | 'built' | 'finishing' | 'done'
  /** From 1. */
  waveNo?: number
  directorState?: DirectorState | null
  move?: DirectorMove | null
  pictureBox?: object | null
  /** The videos that had been looked at: their analyses must still be there. */
  analysed?: { reference: boolean; targets: boolean[] }
  built?: ProBuiltCut | null
  /** The next cut, which is paid for and not in the project yet. */
  plan?: SavedPlan | null
  /** Of a run without a director: what its plan is cut from. */
  material?: PlanMaterial
  /** Of a film without videos of its own: what it says, and its voice. */
  narration?: { script: Record<string, unknown>; spoken?: SpokenText }
}

export type CheckpointFields = Omit<ProCheckpoint, 'v' | 'key' | 'savedAt'>

/** Where a run goes on. */
export type ProResumePoint =
  | { from: 'start' }
  /** Only the film is missing. */
  | { from: 'finish'; built: ProBuiltCut }
  /** A cut stands in the project that nobody has judged yet. */
  | { from: 'review'; wave: number; built: ProBuiltCut }
  /** With `replan` the project has gone: what was found out stays, the cut is planned anew. */
  | { from: 'plan'; wave: number; built: ProBuiltCut | null; replan: boolean; plan?: SavedPlan | null }
