import {
  type EditorState,
  effectiveGuideAreas,
  type SafeArea,
  type ToolMode,
  type TrimEdge,
} from '@/common/project'
import { VIEW_HANDLERS } from '@/common/view'
import { withPart } from '../ops/find'
import { silent, step } from '../reducer/definition'

/** Playback follows `seekRequest`; the nonce makes a second request to the same time a new one. */
function seek(state: EditorState, payload: number | { time: number }): EditorState {
  const wanted = typeof payload === 'number' ? payload : payload?.time
  if (typeof wanted !== 'number' || !Number.isFinite(wanted)) return state
  const time = Math.max(0, wanted)
  const nonce = Math.max((state.seekRequest?.nonce ?? 0) + 1, Date.now())
  return { ...state, playheadPosition: time, seekRequest: { time, nonce } }
}

const clearedTrimMode = { active: false, clipId: null, edge: null, trackId: null }

/** None, the outer one, both. */
const cycleSafeAreas = (state: EditorState): EditorState => {
  const { actionSafe, titleSafe } = state.safeAreas
  return withPart(state, 'safeAreas', { actionSafe: !titleSafe, titleSafe: actionSafe && !titleSafe })
}

export const viewActions = {
  /** Tools that have a switch of their own are put away: only one can have the pointer. */
  SET_TOOL_MODE: silent((state, { mode }: { mode: ToolMode }) => {
    const isOnlyOne = !state.planarTrackingActive && !state.motionSketchActive && !state.textPathEditingActive
    if (state.toolMode === mode && isOnlyOne) return state
    return {
      ...state,
      toolMode: mode,
      planarTrackingActive: false,
      motionSketchActive: false,
      textPathEditingActive: false,
    }
  }),
  REQUEST_SEEK: silent(seek),
  SET_PLAYHEAD: silent(seek),
  SET_PREVIEW_ZOOM: silent(VIEW_HANDLERS.SET_PREVIEW_ZOOM),
  SET_PREVIEW_PAN: silent(VIEW_HANDLERS.SET_PREVIEW_PAN),
  TOGGLE_SAFE_AREA: silent((state, area: SafeArea) => {
    const shown = effectiveGuideAreas(state)
    const safeAreas = { ...state.safeAreas, ...shown, [area]: !shown[area] }
    return { ...state, safeAreas, showSafeMargins: false }
  }),
  CYCLE_SAFE_AREA_PRESET: silent(cycleSafeAreas),
  CYCLE_OVERLAY: silent((state, { areas, pins }: { areas: EditorState['safeAreas']; pins: boolean }) => ({
    ...state,
    safeAreas: areas,
    responsiveDesignMode: pins,
    showSafeMargins: false,
  })),
  TOGGLE_AUDIO_SCRUB: step(
    (state) => ({ ...state, audioScrubEnabled: !(state.audioScrubEnabled ?? true) }),
    'Audio-Scrubbing',
  ),
  TOGGLE_PROXY_MODE: silent((state) => ({
    ...state,
    proxyMode: state.proxyMode === 'full' ? 'proxy' : 'full',
  })),
  SET_TEXT_EDITING_CLIP: silent((state, payload: { clipId: string | null } | undefined) => ({
    ...state,
    textEditingClipId: payload?.clipId ?? null,
  })),
  CLEAR_CROP_EDITING_CLIP: silent((state) => ({ ...state, cropEditingClipId: null })),
  CLEAR_COMPARISON_REFERENCE: silent((state) => ({ ...state, comparisonReferenceFrame: null })),
  SET_LAST_EDITED_TRACK: silent(
    (
      state,
      { type, trackId }: { type: keyof EditorState['lastEditedTrackByType']; trackId: string | null },
    ) => withPart(state, 'lastEditedTrackByType', { [type]: trackId }),
  ),

  TOGGLE_TOOLBAR_GROUP: silent((state, payload: string | { group: string }) => {
    const group = typeof payload === 'string' ? payload : payload.group
    const { hiddenGroups } = state.toolbarConfig
    const isHidden = hiddenGroups.includes(group)
    const next = isHidden ? hiddenGroups.filter((other) => other !== group) : [...hiddenGroups, group]
    return withPart(state, 'toolbarConfig', { hiddenGroups: next })
  }),
  RESET_TOOLBAR_CONFIG: silent((state) => ({ ...state, toolbarConfig: { hiddenGroups: [] } })),

  ENTER_TRIM_MODE: silent((state, payload: { clipId: string; edge: TrimEdge; trackId: string }) => ({
    ...state,
    trimMode: { active: true, clipId: payload.clipId, edge: payload.edge, trackId: payload.trackId },
  })),
  EXIT_TRIM_MODE: silent((state) => ({ ...state, trimMode: clearedTrimMode })),
  CLEAR_TRIM_MONITOR: silent((state) => (state.trimMonitor ? { ...state, trimMonitor: null } : state)),
}
