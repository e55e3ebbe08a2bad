import type { InsertSlot } from '@/making/research'

/** A gap of a film that something from outside fills; whoever looks for it reads more of its fields. */
export type OutsideSlot = InsertSlot & {
  box?: unknown
  /** Where it begins in the film, in seconds. */
  at_s?: number
  /** Fills its box whatever is cut. */
  full_frame?: boolean
  [key: string]: unknown
}

/** A picture that lies cut out over the film. */
export type StickerSlot = OutsideSlot & {
  box?: { x: number; y: number; w: number; h: number }
  /** Of the film; upright when left out. */
  frame_aspect?: number
  /** Keeps its background. */
  framed?: boolean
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
  stickers?: StickerSlot[] | null
  /** What the gateway has decided by itself. */
  decisions?: Record<string, unknown>
  voice_lufs?: number
  music_clap?: number[]
  music_energy?: Record<string, unknown>
}
