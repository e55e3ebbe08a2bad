import type { SavedPlan } from '@/making/chat/saved'
import type { CraftAnswers } from '@/making/craft'
import type { NarrationOutcome } from '@/making/pro/assets/narration'
import type { Laying } from '@/making/pro/plan'
import type { DirectorMove, DirectorState } from '../director'
import type { ProBuiltCut, ProWaveInput } from '../wave/types'

type PlanMaterial = Pick<
  ProWaveInput,
  'sourceFiles' | 'sourceUrls' | 'uploadNames' | 'narrationMedia' | 'captionRequestFallback'
>

export type Reply = Pick<ProWaveInput, 'text' | 'answers' | 'auto' | 'parentRequestId'>

/** A voice that stands in its project. */
export type SpokenText = Omit<NarrationOutcome, 'notes'>

/** Where a run stands: what would otherwise have to be found out and paid for again. */
export interface ProCheckpoint {
  v: 1
  key: string
  savedAt: number
  /** What has happened last. */
  phase: ProPhase
  /** From 1. */
  waveNo?: number
  directorState?: DirectorState | null
  move?: DirectorMove | null
  pictureBox?: object | null
  /** The videos that had been looked at: their analyses must still be there. */
  analysed?: { reference: boolean; targets: boolean[] }
  built?: ProBuiltCut | null
  /** Only while it is read: the request is for another project now. */
  isElsewhere?: boolean
  /** The cut that is paid for, as the gateway sent it. */
  plan?: SavedPlan | null
  /** Of a run without a director: what its plan is cut from. */
  material?: PlanMaterial
  /** What its plan was about to lay. */
  laying?: Laying | null
  answers?: CraftAnswers
  /** What was said to the gateway's last questions, which has planned nothing since. */
  reply?: Reply
  /** Of a film without videos of its own: what it says, and its voice. */
  narration?: { script: Record<string, unknown>; spoken?: SpokenText }
}

export type CheckpointFields = Omit<ProCheckpoint, 'v' | 'key' | 'savedAt' | 'isElsewhere'>

/** The steps of a run in their order, and what each of them makes out of date. */
export const PRO_PHASES = {
  /** The user was asked what the request leaves open. */
  asked: [],
  /** The text is written, and may be spoken. */
  narration: ['plan', 'laying', 'built', 'reply'],
  /** It is known what to cut; with a plan, the cut is paid for. */
  planned: ['laying', 'reply'],
  /** The cut goes onto the timeline; captions and ending may be missing. */
  laid: [],
  /** A director has yet to judge it. */
  built: ['laying'],
  /** Only the film is missing. */
  finishing: ['laying'],
  done: [],
} as const satisfies Record<string, readonly (keyof ProCheckpoint)[]>

export type ProPhase = keyof typeof PRO_PHASES

/** Where a run goes on. */
export type ProResumePoint =
  | { from: 'start' }
  /** Only the film is missing. */
  | { from: 'finish'; built: ProBuiltCut }
  /** A cut stands in the project that nobody has judged yet. */
  | { from: 'review'; wave: number; built: ProBuiltCut }
  /** With `replan` what was found out stays, and the cut is planned anew. */
  | {
      from: 'plan'
      wave: number
      built: ProBuiltCut | null
      replan: boolean
      isElsewhere?: boolean
      plan?: SavedPlan | null
      laying?: Laying | null
    }
