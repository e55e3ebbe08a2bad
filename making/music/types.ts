import type { EditorAction } from '@/common/editing'
import type { PlanMusic } from '@/common/plan'
import type { StockItem } from '@/making/stock'

/** Without an end of its window on the timeline, the track plays once. */
export interface MusicRequest extends Partial<Omit<PlanMusic, 'search' | 'bpm' | 'underDb'>> {
  search: string
  bpm?: number | null
  /** How many dB it lies under the voice. */
  underDb?: number | null
  voiceLufs?: number | null
  /** How the music of a reference film sounds, in numbers. */
  referenceClap?: readonly number[] | null
  referenceEnergy?: Record<string, unknown> | null
}

export interface MusicBed {
  actions: EditorAction[]
  track: StockItem
  trackId: string
  /** Of the first clip, in percent. */
  volume: number
}

/** Compares pieces of music with a reference by their sound. */
export type RankMusic = (
  reference: readonly number[],
  candidates: { id: string; url: string }[],
  options?: { energy: Record<string, unknown> },
) => Promise<{ scores?: Record<string, number>; starts?: Record<string, number> }>

export const wordsOf = ({ search, searches = [] }: MusicRequest): string[] => [
  ...new Set([search, ...searches].map((word) => word?.trim()).filter(Boolean)),
]

/** Seconds of the window; 0 when the request names none. */
export function windowOf({ startS, endS }: MusicRequest): { startS: number; length: number } {
  const from = Number.isFinite(startS) && startS! > 0 ? startS! : 0
  return { startS: from, length: Number.isFinite(endS) && endS! > from ? endS! - from : 0 }
}

export const isUsable = ({ preview, downloadUrl }: StockItem) => Boolean(preview || downloadUrl)
