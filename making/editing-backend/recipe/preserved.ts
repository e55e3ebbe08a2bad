import { without } from '@/common/basics'
import type { DuzRecipe, RecipeSegment, RecipeSource, RecipeText } from '@/common/recipe'

type Fields = Record<string, unknown>

export interface SegmentMeta extends Fields {
  __speed_original?: RecipeSegment['speed']
  __had_transition_out?: boolean
  /** What it shows, so that both halves of a cut clip are known again. */
  __source: { file: RecipeSegment['source_file']; from: number; to: number }
}

/** What a recipe says that the editor doesn't show, so that it comes back unchanged. */
export interface RecipePreservedFields extends Fields {
  __source_files_original?: readonly RecipeSource[]
  __segmentMeta?: Record<string, SegmentMeta>
  __textOverlayMeta?: Record<string, Fields & { __originalIndex: number; __caption_snapshot?: RecipeText }>
}

const SHOWN_OF_SEGMENT = [
  'id',
  'source_file',
  'start_time',
  'end_time',
  'source_start_time',
  'source_end_time',
  'transition_out',
  'speed',
  'effects',
]
const SHOWN_OF_TEXT = ['content', 'start_time', 'end_time', 'style']

export const isCaption = ({ kind }: RecipeText) => kind === 'caption'

/** By its position: the same at every opening, so that a saved clip finds what belongs to it. */
export const overlayId = (overlay: RecipeText, index: number): string =>
  (isCaption(overlay) && overlay.id) || `duz_text_${index}`

function segmentMeta(segment: RecipeSegment): SegmentMeta {
  const { source_file: file, source_start_time: from = 0, source_end_time: to = 0 } = segment
  return {
    ...without(segment, SHOWN_OF_SEGMENT),
    __source: { file, from, to },
    ...(segment.speed && { __speed_original: segment.speed }),
    ...('transition_out' in segment && { __had_transition_out: true }),
  }
}

export function preservedFieldsOf(recipe: DuzRecipe): RecipePreservedFields {
  const { segments = [], text_overlays: texts = [], source_files: sources = [] } = recipe
  return structuredClone({
    ...without(recipe, ['segments', 'text_overlays', 'source_files']),
    __source_files_original: sources,
    __segmentMeta: Object.fromEntries(segments.map((segment) => [segment.id ?? '', segmentMeta(segment)])),
    __textOverlayMeta: Object.fromEntries(
      texts.map((overlay, index) => [
        overlayId(overlay, index),
        {
          ...without(overlay, SHOWN_OF_TEXT),
          __originalIndex: index,
          ...(isCaption(overlay) && { __caption_snapshot: overlay }),
        },
      ]),
    ),
  })
}
