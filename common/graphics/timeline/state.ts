import type { EditorState } from '@/common/project'
import { getGraphicExportMeta } from '../clip/timing'
import { asGraphicDocument } from '../model/document'
import type { GraphicDocument } from '../model/types'
import { graphicDocumentFromTracks } from './document'

/** What a saved project has of its graphic and of the timeline that older ones kept it in. */
export interface SavedGraphic {
  graphicDocument?: unknown
  tracks?: EditorState['tracks'] | null
  canvasSettings?: { width?: number; height?: number; fps?: number; backgroundColor?: string } | null
  fps?: number | null
  projectDuration?: number
}

export const graphicCanvasOf = ({ canvasSettings }: Pick<SavedGraphic, 'canvasSettings'>) => ({
  width: canvasSettings?.width || 1920,
  height: canvasSettings?.height || 1080,
  backgroundColor: canvasSettings?.backgroundColor,
})

/** The graphic of a saved project; an older one is made of its clips, and it is told how many films and photos are lost. */
export function graphicDocumentOfState(
  state: SavedGraphic,
  onLost?: (count: number) => void,
): GraphicDocument | null {
  const doc = asGraphicDocument(state.graphicDocument)
  if (getGraphicExportMeta(doc) || !state.tracks?.some(({ clips }) => clips?.length > 0)) return doc
  const fps = state.fps || state.canvasSettings?.fps || 30
  const { tracks, projectDuration } = state
  const made = graphicDocumentFromTracks(tracks, graphicCanvasOf(state), fps, projectDuration)
  if (made.skipped.length > 0) onLost?.(made.skipped.length)
  return made.doc
}
