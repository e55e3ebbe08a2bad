import type { Size } from '@/common/geometry'

/** Further members of any kind. */
type OpenRecord = { [name: string]: unknown }

export interface RecipeSource extends OpenRecord {
  id?: string | number
  filename?: string
  /** Seconds. */
  duration?: number
  fps?: number
  resolution?: Partial<Size>
  file_size?: number
}

/** A piece of a source on the timeline; all times in seconds. */
export interface RecipeSegment extends OpenRecord {
  id?: string
  /** Null stands for the only source. */
  source_file?: string | number | null
  start_time?: number
  end_time?: number
  source_start_time?: number
  source_end_time?: number
  speed?: { rate?: number } & OpenRecord
  transition_out?: OpenRecord | null
  effects?: unknown[]
}

/** A title or a caption. */
export interface RecipeText extends OpenRecord {
  id?: string
  content?: string
  start_time?: number
  end_time?: number
  style?: OpenRecord
  /** "caption" for captions. */
  kind?: string
  group_id?: string
  props?: OpenRecord
}

/** How the editing backend describes a cut. What isn't named here is kept as it is. */
export interface DuzRecipe extends OpenRecord {
  source_files?: RecipeSource[]
  segments?: RecipeSegment[]
  text_overlays?: RecipeText[]
  render_settings?: Partial<Size> & { fps?: number; resolution?: Partial<Size> } & OpenRecord
  source?: { fps?: number; resolution?: Partial<Size> } & OpenRecord
  timeline?: { total_duration?: number } & OpenRecord
}
