/** A gap of a film that something from outside fills; whoever looks for it reads more of its fields. */
export interface OutsideSlot {
  name?: string
  query?: string
  /** "graphic" is drawn, all others are found. */
  kind?: string
  box?: unknown
  reference_picture_text_share?: number
  [key: string]: unknown
}

export interface WantedSticker {
  name?: string
  [key: string]: unknown
}

/** What a plan brings along beside its text. */
export interface PlanReady {
  request_id?: string
  /** The plan, in lines. */
  instruction?: string
  instruction_truncated?: boolean
  app_editing_plan?: Record<string, unknown>
  /** What to do with the cut that is there. */
  step0?: string[] | null
  outside_clips?: OutsideSlot[] | null
  /** 0 to 1. */
  reference_picture_text_share?: number
  stickers?: WantedSticker[] | null
  /** What the gateway has decided by itself. */
  decisions?: Record<string, unknown>
  voice_lufs?: number
  music_clap?: number[]
  music_energy?: Record<string, unknown>
}
