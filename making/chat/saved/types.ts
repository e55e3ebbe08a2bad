/** What people keep from their runs, to start again from it. */
export type SavedKind = 'editing_style' | 'editing_plan' | 'reference_analysis' | 'target_analysis'

export interface SavedFile {
  role: 'video' | 'reference_video' | 'target_video' | 'edited_video'
  path: string
  fileName?: string
}

export interface SavedItem {
  id: string
  kind: SavedKind
  name: string
  createdAt: string
  /** A data address. */
  thumbnail: string | null
  /** The beginning of the readable text. */
  summary: string
  source: { requestId?: string | null; part?: string; prompt?: string }
  project: { path: string; id?: string | null } | null
  hasReference: boolean
  hasTargets: boolean
  files: readonly SavedFile[]
  /** Its own folder. */
  dir: string
}

/** Marks a video that came from a saved item. */
export interface SavedMark {
  id: string
  kind: SavedKind | 'plan_target'
  name: string
  /** Which of a plan's videos it is, from 1. */
  index?: number
  of?: number
  /** Nobody gave that plan an example, or it was a style: its videos are all of it. */
  hasNoExample?: true
}

export interface SavedSpec {
  reference: SavedMark | null
  /** One for each video; null for one that was not saved. */
  targets: readonly (SavedMark | null)[]
  /** A plan whose videos are all there, each at its place: it is carried out again as it is. */
  replayPlanId: string | null
}

interface RefBase {
  /** The gateway's run; null until it is found. */
  requestId: string | null
  prompt: string
  /** How the run of an older message is found. */
  lookupByPlan?: { file: string; planText: string }
  lookupByFile?: string
}

interface AnalysisRef extends RefBase {
  kind: 'reference_analysis' | 'target_analysis'
  part: string
  videoPath: string | null
  /** As it was uploaded; of targets only. */
  fileName: string | null
}

interface PlanRef extends RefBase {
  kind: 'editing_plan'
  part: 'plan'
  referencePath: string | null
  targetPaths: readonly (string | null)[]
  uploadNames: readonly string[]
  /** Known once the film is made. */
  project?: { path: string; id: string | null } | null
  outputPath?: string | null
}

export interface StyleRef extends RefBase {
  kind: 'editing_style'
  part: 'style'
  name?: string | null
  decisions?: Record<string, unknown> | null
  outputPath?: string | null
}

/** What a message lets people save. It is stored with the message. */
export type SaveRef = AnalysisRef | PlanRef | StyleRef

/** Where the parts of finished runs are fetched from. */
export interface RunStore {
  fetchPart(requestId: string, part: string): Promise<unknown>
  fetchVideo(requestId: string, part: string): Promise<Blob>
}
