/*
 * Changes the colours of clips and keeps the state of tracking. A clip's colours lie in two
 * places: matches and looks are merged into simpleColor within its props, the HSL qualifier into
 * simpleColor on the clip itself. Tables of imported looks are held once in the state, and clips
 * refer to them by an id. Copying puts a whole grade on a clipboard of its own, from which pasting
 * gives it to the selected clips.
 */
import { type KeptLut, lutId } from '@/common/colour'
import { firstFreeName } from '@/common/names'
import {
  clipsOfFilm,
  type EditorState,
  type Keyframe,
  noTracking,
  selectedClipIdsOf,
  type TimelineClip,
} from '@/common/project'
import { findClip, mapAllClips, updateClipById, withPart } from '../ops/find'
import { type Grade, gradeOf, hasGrade, importedLuts, usedTables, withGrade } from '../ops/grade'
import { withoutHeld } from '../ops/locks'
import { silent, step } from '../reducer/definition'
import { clipStep, putting } from './clipField'
import { withProps } from './props'

type Nested = Record<string, unknown>

/** Merges records at a path inside the clip's basic grade and keeps everything beside it. */
const changeGrade = (clip: TimelineClip, change: (grade: Nested) => Nested): TimelineClip =>
  withProps(clip, { simpleColor: change((clip.props?.simpleColor as Nested) ?? {}) })

interface ColourMatch {
  adjustments: { exposure: number; contrast: number; saturation: number; temperature: number }
}

const withMatch = (clip: TimelineClip, { adjustments }: ColourMatch) =>
  changeGrade(clip, (grade) => {
    const { exposure, contrast, saturation, temperature } = adjustments
    const adjust = (grade.adjust as Nested) ?? {}
    // Copied level by level, so that other settings of light and colour survive the match. The
    // saturation is kept under the name richness.
    const light = { ...(adjust.light as Nested), exposure, contrast }
    const color = { ...(adjust.color as Nested), richness: saturation, temperature }
    return { ...grade, adjust: { ...adjust, light, color } }
  })

interface AppliedLut {
  clipId: string
  lutFilename: string
  lutIntensity: number
  /** What an imported file says; without it the name is that of a built-in look. */
  lutTable?: KeptLut
}

function applyLut(state: EditorState, { clipId, lutFilename, lutIntensity, lutTable }: AppliedLut) {
  // Undefined for a built-in look, which then goes by its filename alone.
  const table = lutTable && lutId(lutTable)
  // In lists, and for the assistant, two of one name could not be told apart.
  const others = importedLuts(clipsOfFilm(state))
  // The same table under the same name is not in its own way: importing a file again keeps its
  // name. Only a different table of that name makes the new one look for a free name.
  const isTaken = (name: string) => others.some(([other, known]) => known === name && other !== table)
  const filename = table ? firstFreeName(lutFilename, isTaken) : lutFilename
  const lut = { filename, intensity: lutIntensity, ...(table && { table }) }
  const applied = updateClipById(state, clipId, (clip) => changeGrade(clip, (grade) => ({ ...grade, lut })))
  // An unchanged state means that no clip took the look, so its table is not stored either.
  if (!table || applied === state) return applied
  const known = { ...applied, lutTables: { ...applied.lutTables, [table]: lutTable } }
  // Worked out from the state in which the clip already refers to the new table; from the earlier
  // one, that table would not be seen as used.
  return { ...known, lutTables: usedTables(known) }
}

function copyGrade(state: EditorState, { clipId }: { clipId: string }): EditorState {
  const clip = findClip(state.tracks, clipId)?.clip
  if (!clip) return state
  // A rendered film has its clip's colours in it.
  const graded = hasGrade(clip) ? clip : (clip.renderedFrom ?? clip)
  return { ...state, colorClipboard: gradeOf(graded) }
}

function pasteGrade(state: EditorState): EditorState {
  const grade = state.colorClipboard as Grade | null | undefined
  // Locked clips in the selection are left out. If none remain, the state is handed back
  // unchanged.
  const ids = new Set(withoutHeld(state, selectedClipIdsOf(state)))
  if (!grade || !ids.size) return state
  return mapAllClips(state, (clip) => (ids.has(clip.id) ? withGrade(clip, grade) : clip))
}

/**
 * Only the given fields change: sampling a colour sets the three centres and leaves the rest of
 * the qualifier alone. This is the clip's own simpleColor, not the one in props that changeGrade
 * writes.
 */
function withQualifier(clip: TimelineClip, fields: Nested): TimelineClip {
  const hsl = clip.simpleColor?.hsl
  const qualifier = { ...hsl?.qualifier, ...fields }
  return { ...clip, simpleColor: { ...clip.simpleColor, hsl: { ...hsl, qualifier } } }
}

export const colourActions = {
  APPLY_COLOR_MATCH: clipStep(withMatch, 'Farbanpassung'),
  APPLY_LUT: step(applyLut, 'LUT'),
  COPY_COLOR_GRADE: silent(copyGrade),
  PASTE_COLOR_GRADE: step(pasteGrade, 'Farbkorrektur einfügen'),
  SET_HSL_QUALIFIER: clipStep((clip, { qualifier }: { qualifier: Nested }) => withQualifier(clip, qualifier)),
  SAMPLE_HSL_QUALIFIER_COLOR: clipStep((clip, { h, s, l }: Record<'h' | 's' | 'l', number>) =>
    withQualifier(clip, { centerHue: h, centerSat: s, centerLum: l }),
  ),
}

/**
 * Progress and the running flag keep their values when left out, while false and 0 do get through.
 * Choosing a target starts over at picking a point, except during a running tracking, whose phase
 * must not be disturbed.
 */
export const trackingActions = {
  SET_TRACKING_PROGRESS: silent(
    (state, { isTracking, progress }: { isTracking?: boolean; progress?: number }) => ({
      ...state,
      isTracking: isTracking ?? state.isTracking,
      trackingProgress: progress ?? state.trackingProgress,
    }),
  ),
  SET_TRACK_TARGET_CLIP: silent((state, { clipId, maskId }: { clipId: string; maskId?: string }) => ({
    ...state,
    trackTargetClipId: clipId,
    trackTargetMaskId: maskId,
    trackPhase: state.isTracking ? state.trackPhase : 'pickPoint',
  })),
  APPLY_TRACKING_DATA: step(
    (state, payload: { targetClipId: string; keyframeData: { posX: Keyframe[]; posY: Keyframe[] } }) =>
      updateClipById(state, payload.targetClipId, (clip) =>
        withPart(clip, 'keyframes', payload.keyframeData),
      ),
  ),
  CLEAR_TRACKING: silent((state) => ({ ...state, ...noTracking() })),
  SET_PLANAR_TRACKING_ACTIVE: silent((state, active: unknown) => ({
    ...state,
    planarTrackingActive: Boolean(active),
  })),
  SET_STABILIZATION: step(putting('stabilization'), 'Stabilisierung'),
}
