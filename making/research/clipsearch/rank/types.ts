import type { ClipCandidate, InsertSlot } from '../types'

/** A slot while its candidates are put in order. */
export interface RankEntry {
  id: string
  slot: InsertSlot
  cands: ClipCandidate[]
  /** By their words. */
  base: ClipCandidate[]
  /** By the model. */
  ordered: ClipCandidate[]
  /** What the model says of its first. */
  why: string
}
