import { generateId } from '@/common/basics'
import { ASPECT_RATIOS } from '@/common/geometry'
import {
  aspectRatioOf,
  type BackgroundLayer,
  type CanvasSettings,
  type Composition,
  defaultCanvasSettings,
  type EditorExtensions,
  type EditorState,
  type ExportQueueEntry,
  FILE_FIELDS,
  findClip,
  type LoadProjectPayload,
  loadExtensionFields,
  MAIN_COMPOSITION_ID,
  mainComposition,
  savedFields,
  sizeOfRatio,
} from '@/common/project'
import { soundsCutWithPictures } from '../along/sounds/shared'
import { composeHistoryLabel, normalizeColorText } from '../history/names'
import { changeEntry, mapClipsEverywhere, mapKeeping, withEntry, withoutEntry, withPart } from '../ops/find'
import { withPaint } from '../ops/measured'
import { merging, silent, step } from '../reducer/definition'

/** The one canvas size; the preview's pair and all compositions, which are shown in it, follow. */
function withCanvas(state: EditorState, changes: Partial<CanvasSettings>): EditorState {
  const canvasSettings = { ...defaultCanvasSettings(), ...state.canvasSettings, ...changes }
  // A new size has its own ratio, unless one was named with it.
  if ((changes.width || changes.height) && !changes.aspectRatio)
    canvasSettings.aspectRatio = aspectRatioOf(canvasSettings)
  const { width, height, backgroundColor } = canvasSettings
  const compositions = mapKeeping(state.compositions, (composition) => {
    if (composition.id === MAIN_COMPOSITION_ID)
      return { ...composition, resolution: { width, height }, backgroundColor }
    const { resolution } = composition
    const isSame = resolution?.width === width && resolution.height === height
    return isSame ? composition : { ...composition, resolution: { width, height } }
  })
  return { ...state, canvasSettings, canvasWidth: width, canvasHeight: height, compositions }
}

/** Projects come from files of any age: whatever is missing keeps the value of a fresh project. */
function loadProject(state: EditorState, payload: Partial<LoadProjectPayload>): EditorState {
  const extensions = (payload.editorExtensions ?? {}) as EditorExtensions
  const tracks = (payload.tracks ?? []).map((track) => (track.clips ? track : { ...track, clips: [] }))
  const selectedClipId = findClip(tracks, payload.selectedClipId)?.clip.id ?? null
  const fps = payload.fps || state.fps
  const canvas = payload.canvasSettings
  const size = canvas?.aspectRatio && !canvas.width ? sizeOfRatio(canvas.aspectRatio) : {}
  const loaded: EditorState = {
    ...state,
    ...savedFields(FILE_FIELDS, payload),
    ...loadExtensionFields(extensions),
    projectName: payload.projectName || state.projectName,
    fps,
    tracks,
    compositions: [{ ...mainComposition(tracks), frameRate: fps }, ...(extensions.compositions ?? [])],
    activeCompositionId: MAIN_COMPOSITION_ID,
    openCompositionIds: [MAIN_COMPOSITION_ID],
    compositionStack: [],
    projectDuration: payload.projectDuration || payload.duration || 0,
    selectedClipId,
    selectedClipIds: selectedClipId ? [selectedClipId] : [],
    selectedKeyframe: null,
    trackControls: payload.trackControls ?? {},
    zoom: payload.zoom || state.zoom,
    loudnessTarget: payload.loudnessTarget ?? state.loudnessTarget,
    later: payload.later,
  }
  return soundsCutWithPictures(withCanvas(loaded, { ...size, ...canvas }))
}

const ASPECT_RATIO_LABELS: Record<string, string> = Object.fromEntries(
  ASPECT_RATIOS.map(({ id, name }) => [id, `${id} ${name}`]),
)

type CanvasChange = Partial<CanvasSettings> & { bgColor?: string }

function canvasLabel(payload: CanvasChange, after?: EditorState): string {
  const colour = payload.backgroundColor ?? payload.bgColor
  if (colour) return composeHistoryLabel('Hintergrundfarbe', { value: normalizeColorText(colour) })
  const ratio = payload.aspectRatio
  if (ratio) return composeHistoryLabel('Seitenverhältnis', { value: ASPECT_RATIO_LABELS[ratio] ?? ratio })
  if (payload.width || payload.height) {
    const size = `${after?.canvasSettings?.width}x${after?.canvasSettings?.height}`
    return composeHistoryLabel('Auflösung', { value: size })
  }
  return 'Canvas-Einstellungen'
}

export const projectActions = {
  LOAD_PROJECT: silent(loadProject),
  RESTORE_FULL_STATE: step((_, restored: EditorState) => restored, 'Version wiederhergestellt'),
  SET_CANVAS_SETTINGS: {
    ...merging((state, { fps, ...settings }: CanvasChange) => {
      const changed = withCanvas(state, settings)
      if (!fps || fps === state.fps) return changed
      const painted = mapClipsEverywhere(changed, (clip) => withPaint(clip, (time) => time, state.fps, fps))
      const main = (composition: Composition) => ({ ...composition, frameRate: fps })
      return { ...changeEntry(painted, 'compositions', MAIN_COMPOSITION_ID, main), fps }
    }, canvasLabel),
    mergeKey: (payload: CanvasChange) => {
      const fields = Object.keys(payload ?? {}).sort()
      return fields.length ? `SET_CANVAS_SETTINGS|settings:${fields.join(',')}` : 'SET_CANVAS_SETTINGS'
    },
  },
  ADD_SOLID_LAYER: step((state, layer: Omit<BackgroundLayer, 'id'>) =>
    withEntry(state, 'backgroundLayers', { ...layer, id: generateId('solid') }),
  ),
  REMOVE_BACKGROUND_LAYER: step((state, { id }: { id: string }) =>
    withoutEntry(state, 'backgroundLayers', id),
  ),
  SET_PROJECT_NOTES: step((state, notes: unknown) => ({
    ...state,
    projectNotes: typeof notes === 'string' ? notes : '',
  })),
  APPEND_PROJECT_NOTES: step((state, { text }: { text: string }) => {
    const before = state.projectNotes?.trimEnd()
    return { ...state, projectNotes: before ? `${before}\n${text}` : text }
  }, 'Projektnotizen'),

  ADD_TO_EXPORT_QUEUE: step((state, entry: ExportQueueEntry) =>
    withEntry(state, 'backgroundExportQueue', entry),
  ),
  UPDATE_EXPORT_PROGRESS: silent((state, { progress, phase }: { progress?: number; phase?: string }) => ({
    ...state,
    backgroundExportStatus: { active: true, ...state.backgroundExportStatus, progress, phase },
  })),
  EXPORT_COMPLETE: silent((state, { outputPath, error }: { outputPath?: string; error?: string }) =>
    withPart(state, 'backgroundExportStatus', { active: false, outputPath, error }),
  ),
}
