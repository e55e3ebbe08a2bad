import type { Alternative, AutoEstimate } from './records'

/** What people see of a run's work; the chat has a way to tell each of them. */
export type AutoPhase =
  | 'warning'
  | 'reference'
  | 'queue'
  | 'review'
  | 'analyse'
  | 'series'
  | 'projectDetails'
  | 'script'
  | 'voices'
  | 'tts'
  | 'sounds'
  | 'sketches'
  | 'packs'
  | 'keyframes'
  | 'video'
  | 'lips'
  | 'enlarge'
  | 'subtitles'
  | 'commit'

/** What a run tells while it works; the chat makes its cards from it. Each phase has fields of its own. */
export interface AutoPhaseEvent {
  phase: AutoPhase
  status?: string
  message?: string
  /** "info" is no fault. */
  level?: 'info'
  done?: number
  total?: number
  failed?: number
  count?: number
  percent?: number
  /** Of an analysis, from 0 to 1. */
  progress?: number
  summary?: string
  shotId?: string
  title?: string

  stage?: string
  attempt?: number
  attempts?: number
  warnings?: readonly string[]
  /** Seconds by which the words are shorter (above 0) or longer than ordered. */
  offTarget?: number
  /** Of a reference film. */
  engine?: string
  notice?: string | null
  warning?: string

  estimate?: AutoEstimate
  skipped?: boolean
  ahead?: number
  /** People, things and places whose pictures are there. */
  entities?: number
  /** Where they come from. */
  from?: string

  provider?: string
  label?: string
  fraction?: number | null
  foley?: boolean
  reused?: number

  seriesId?: string
  episodeNo?: number
  episodes?: readonly { n: number; title: string }[]
  chosenBy?: string | null
  openThreads?: readonly string[]
  folder?: string
  characters?: number
  chronicle?: number
  images?: number
}

/** Why a run can't give a film worth having. */
export interface Fault {
  faultCode: string
  /** The engine that can't work; the user may start it or take another one. */
  engineId?: string
  engineName?: string
  engineIsLocal?: boolean
  engineTakesStartImage?: boolean
  alternative?: Alternative | null
  rejected?: readonly { id: string; name: string; why: string }[]
}

/** Ends a run with what its card has to say. */
export class RunFault extends Error {
  constructor(
    message: string,
    readonly fault: Fault,
  ) {
    super(message)
  }
}
