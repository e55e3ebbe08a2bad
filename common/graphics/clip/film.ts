import type { EditorState } from '@/common/project'
import { asGraphicDocument, findComp } from '../model/document'
import { buildGraphicClip } from './clip'
import { getGraphicExportMeta } from './timing'

const GRAPHIC_FILM_TRACK = 'graphic'

/** Whether a state is a graphic project's own film, as `exportedState` makes it. */
export const isGraphicProjectExport = ({ tracks }: Pick<EditorState, 'tracks'>): boolean =>
  tracks.length === 1 && tracks[0]!.id === GRAPHIC_FILM_TRACK

/** Of the composition that is open in a graphic project: people export what they see. */
const filmOf = ({ graphicDocument }: Pick<EditorState, 'graphicDocument'>) =>
  getGraphicExportMeta(graphicDocument, asGraphicDocument(graphicDocument)?.settings.activeCompId)

/** Whether a graphic project has no ground of its own, so that a picture of it can be laid over others. */
export const hasClearGround = (state: Pick<EditorState, 'graphicDocument'>): boolean =>
  findComp(asGraphicDocument(state.graphicDocument), filmOf(state)?.compId)?.background === 'transparent'

/** What is exported of a project: its timeline, or, of a graphic project, its composition alone. */
export function exportedState(state: EditorState): EditorState {
  const meta = filmOf(state)
  if (!meta) return state
  const { compId, width, height } = meta
  const canvas = { width, height }
  const clip = buildGraphicClip({ doc: state.graphicDocument, name: state.projectName, canvas, compId })!
  const { background } = findComp(clip.graphicDocument, compId)!
  return {
    ...state,
    fps: meta.fpsValue,
    canvasWidth: width,
    canvasHeight: height,
    canvasSettings: {
      ...state.canvasSettings,
      ...canvas,
      fps: meta.fpsValue,
      aspectRatio: `${width}:${height}`,
      backgroundColor: background === 'transparent' ? '#000000' : background,
    },
    tracks: [{ id: GRAPHIC_FILM_TRACK, name: 'Grafik', type: 'video', clips: [clip] }],
    projectDuration: clip.duration,
    // The clip already is the work area of the composition.
    workAreaEnabled: false,
    timelineInPoint: null,
    timelineOutPoint: null,
    graphicDocument: null,
  }
}

const WHOLE = [0, 0] as const

/** The same for a single picture, which may lie beside the work area of a composition. */
export function picturedState(state: EditorState): EditorState {
  const doc = asGraphicDocument(state.graphicDocument)
  if (!doc) return state
  const items = doc.items.map((item) =>
    item.comp ? { ...item, comp: { ...item.comp, workArea: WHOLE } } : item,
  )
  return exportedState({ ...state, graphicDocument: { ...doc, items } })
}
