import type { AnalysisWarning } from './record'

/** What the host answers after an analysis: where the engine wrote, and how it went. */
export interface AnalysisAnswer {
  jsonPath: string
  outDir: string
  summary: { elapsed_s?: number }
  /** Ended early; the record holds what was finished. */
  cancelled: boolean
  warnings: AnalysisWarning[]
  /** A copy that no sweep removes. */
  keptPath?: string
}

/** Whether the engine can run, and what it takes to make it run. */
export interface AnalysisRuntime {
  installed: boolean
  /** It can run at once, also on an interpreter that the system has. */
  isReady: boolean
  tiers: string[]
  interpreter: string | null
  installable: boolean
  /** What has to be loaded first. */
  downloadBytes: number
  hearsSpeech: boolean
  /** What hearing speech would take besides; 0 where it is heard already, or can't be. */
  speechBytes: number
}
