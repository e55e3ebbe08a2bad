/*
 * Gives each saved kind its German label; the order of the keys here also sets `SAVED_ITEM_KINDS`.
 */
import type { SavedKind } from './types'

export const KIND_LABEL: Readonly<Record<SavedKind, string>> = {
  editing_style: 'Schnittstil',
  editing_plan: 'Schnittplan',
  reference_analysis: 'Referenz-Analyse',
  target_analysis: 'Ziel-Analyse',
}

/** In the order of every list. */
export const SAVED_ITEM_KINDS = Object.keys(KIND_LABEL) as SavedKind[]
