import type { EditorState } from '@/common/project'
import type { MessageOf } from '@/making/chat/messages'
import type { SavedPlan, StyleRef, savedIdsFor } from '@/making/chat/saved'
import type { CutDone, Laying, Narration } from '@/making/pro/plan'
import type { ExistingProject } from '@/making/runs'
import type { Analyses } from '../director'
import type { Uploads } from '../sources/copies'

/** What one request to the gateway is made of, and what its answer is built into. */
export interface ProWaveInput extends Uploads {
  text: string
  uploadNames: readonly string[]
  /** A saved style in place of a reference. */
  referenceStyle: Blob | null
  analyses: Analyses | null
  analysisSource: string | null
  /** The film as it was when the gateway was asked: the plan's times are those of it. */
  plannedFor: EditorState | null
  sourceFiles: readonly { path: string; name: string }[]
  sourceUrls: readonly (string | null)[]
  existingProject: Pick<ExistingProject, 'projectPath' | 'projectId' | 'projectName' | 'fresh'> | null
  auto: boolean
  parentRequestId: string | null
  /** A follow-up has found out something new about its videos. */
  hasFreshAnalyses: boolean
  /** The run that this one follows has been forgotten: its videos travel again. */
  resendVideos: boolean
  /** Makes the copies that travel, should it turn out that they must. */
  uploadsForGoneParent: (() => Promise<Uploads>) | null
  /** A saved plan is carried out as it is. */
  replay: SavedPlan | null
  /** The cut of that plan that was on its way onto the timeline when its run was stopped. */
  laying: Laying | null
  savedIds: ReturnType<typeof savedIdsFor>
  styleInfo: { name: string | null; prompt: string; decisions: Record<string, unknown> | null }
  runInfo: {
    referencePath: string | null
    targetPaths: readonly string[]
    uploadNames: readonly string[]
    prompt: string
  }
  sendProjectState: boolean
  answers: Record<string, unknown> | null
  narration: object | null
  narrationMedia: Narration | null
  research: string
  captionRequestFallback?: Record<string, unknown> | null
}

export interface ProBuiltCut extends CutDone {
  requestId: string | null
  projectName: string | null
  /** Its film is still to be made. */
  finishLater: boolean
  styleRef: StyleRef | null
}

export type QuestionCard = Omit<MessageOf<'pro_questions'>, 'decision'>

/** What becomes of a paid plan that could not be carried out; `again`: it is tried once more. */
export type PlanFate = 'gone' | 'again' | 'waits'

export type ProWaveResult =
  | { outcome: 'done'; built: ProBuiltCut; videoError: string | null }
  | { outcome: 'waiting'; card: QuestionCard }
  | { outcome: 'narration'; script: Record<string, unknown> }
  | { outcome: 'clips'; wishes: Record<string, unknown> }
  /** The user wants these lines of the plan to be written anew. */
  | { outcome: 'unread'; lines: readonly string[]; requestId: string | null }
  | { outcome: 'error'; error: string | null; plan?: PlanFate }
