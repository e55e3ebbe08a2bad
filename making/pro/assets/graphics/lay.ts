/*
 * Turns finished drawings and found pictures into editor actions that place them in the film.
 * Insert clips go through `laid`, which finds a track with room and adds one if needed; documents
 * and clip drawings use the shared insert helpers. A drawing that fills the frame first gets a
 * solid plate beneath it. The actions build on each other, so a later step is worked out on the
 * state that the earlier ones leave, and the caller has to apply them in order.
 */
import { clamp, generateId, thousandths } from '@/common/basics'
import {
  actionWith,
  buildInsertGraphicActions,
  type EditorAction,
  insertGraphicClipActions,
  syncedReducer,
} from '@/common/editing'
import { findComp, findGraphicTrack } from '@/common/graphics'
import { clipsNamed, partOf, placeProps, planClip } from '@/common/plan'
import {
  canvasOf,
  clipEnd,
  type EditorState,
  isMainTrack,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { coversCanvas, describeShapeClip, isGround } from '@/making/agent'
import type { DrawnDocument } from './draw'
import type { GrafikLine } from './line'

const SHORTEST_S = 0.04
const NEAR_END_S = 0.05

function laid(state: EditorState, { track, atS, seconds }: GrafikLine, clip: TimelineClip): EditorAction[] {
  const place = findGraphicTrack(state.tracks, track || 'Inserts', atS, atS + seconds)
  // The track has to exist before a clip is added to it, so its action comes first.
  return [
    ...(place.added ? [actionWith('ADD_TRACK', place.added)] : []),
    actionWith('ADD_CLIP_TO_TRACK', { trackId: place.trackId, clip }),
  ]
}

/** What an earlier plan has laid by this name: a new price would lie over the old one. */
export function earlierDrawing({ tracks }: EditorState, { name }: GrafikLine): TimelineClip[] {
  // A clip with neither a run id nor a plan name is the user's own and is never returned, even
  // under the same name. Locked clips, locked tracks and the main track are left alone as well.
  const isOpen = (clip: TimelineClip, track: TimelineTrack) =>
    (clip.runId ?? clip.planName) !== undefined && !clip.locked && partOf(clip, track, undefined) === 'insert'
  const open = tracks
    .filter((track) => !track.locked && !isMainTrack(track))
    .flatMap((track) => track.clips.flatMap((clip) => (isOpen(clip, track) ? { clip } : [])))
  return clipsNamed(open, name).map(({ clip }) => clip)
}

/** A drawing stands where somebody has moved the one of before. */
export function placedAgain(laid: readonly EditorAction[], old: readonly TimelineClip[]): EditorAction[] {
  // A graphic without a run id is taken as moved by hand, and its placement is carried over to the
  // new one.
  const moved = old.find(({ type, runId }) => type === 'graphic' && runId === undefined)
  // With a plate there are two clips, and then nothing is moved; actions that only add a track
  // carry no clip.
  const clips = laid.flatMap(({ payload }) => (payload as { clip?: TimelineClip }).clip ?? [])
  // A ground of its own fills the frame.
  return moved && clips.length === 1
    ? [actionWith('UPDATE_CLIP_PROPS', { clipId: clips[0]!.id, props: placeProps(moved) })]
    : []
}

/** An arrow lies over the film; what has a ground of its own takes its place. */
const hasGround = ({ tracks }: EditorState, canvas: { width: number; height: number }) =>
  tracks.some(({ clips }) =>
    clips.some(
      (clip) =>
        clip.type === 'solid' ||
        (clip.type === 'shape' && coversCanvas(describeShapeClip(clip, canvas), canvas)),
    ),
  )

/** A filled ground, so that the film doesn't shine through a drawing that fills the frame. */
function plateActions(state: EditorState, line: GrafikLine, colour = '#000000'): EditorAction[] {
  const { name: title, atS: start, seconds: duration } = line
  // Only six hex digits pass. A name or a short form such as #fff turns into black.
  const solidColor = /^#[\da-f]{6}$/i.test(colour) ? colour : '#000000'
  return laid(state, line, {
    id: generateId('clip_grafik'),
    type: 'solid',
    title,
    start,
    duration,
    originalDuration: duration,
    inPoint: 0,
    outPoint: duration,
    props: { solidColor, opacity: 100, scale: 100 },
  })
}

export function documentActions(
  state: EditorState,
  line: GrafikLine,
  { doc, drawing }: DrawnDocument,
): EditorAction[] {
  const comp = findComp(doc, doc.settings.activeCompId)!
  // A box, a usable background or any word of the slot about its background rules the plate out;
  // apart from those, one layer that counts as ground is enough.
  const fillsFrame =
    !drawing.box &&
    !drawing.background &&
    !('graphic_background' in (line.slot ?? {})) &&
    comp.layers.some((layer) => isGround(layer, comp))
  const plate = fillsFrame ? plateActions(state, line) : []
  const { name, track, atS: start, seconds: duration } = line
  // The plate is applied first, so the search for a track already finds its time taken and the
  // drawing doesn't land in the same spot.
  const { actions } = insertGraphicClipActions(plate.reduce(syncedReducer, state), {
    doc,
    name,
    start,
    duration,
    box: drawing.box,
    trackName: track || 'Inserts',
  })
  return [...plate, ...actions]
}

/** Keeps a drawn clip within its time; one that lasted to the end of the drawing lasts to the end of its time. */
function fitted(clip: TimelineClip, { name, atS, seconds }: GrafikLine, drawnEnd: number): TimelineClip {
  const end = atS + seconds
  const start = clamp(clip.start, atS, end - SHORTEST_S)
  const isEarly = clip.duration > 0 && clipEnd(clip) < drawnEnd - NEAR_END_S
  // With a line from 5 to 8 and a drawing that ended at 7, a clip up to 6 still ends at 6, while
  // one up to 7 is stretched to 8. A clip without a length lasts to the end too.
  const to = isEarly ? Math.min(clipEnd(clip), end) : end
  // A clip that starts too late, say at 9, is pulled back to 7.96 and keeps the shortest length of
  // 0.04.
  return { ...clip, planName: name, start, duration: thousandths(Math.max(SHORTEST_S, to - start)) }
}

export function clipActions(state: EditorState, line: GrafikLine, drawn: EditorState): EditorAction[] {
  // Whether there is a ground is judged on the canvas of the drawing, but the colour of the plate
  // comes from the film.
  const plate = hasGround(drawn, canvasOf(drawn))
    ? plateActions(state, line, state.canvasSettings?.backgroundColor)
    : []
  const below = plate.reduce(syncedReducer, state)
  const { tracks, canvasSettings, fps } = drawn
  const saved = { tracks, canvasSettings, fps }
  const place = { start: line.atS, name: line.name }
  const { actions, duration } = buildInsertGraphicActions(saved, below, place)
  const layers = actions.map(({ payload }) => {
    // The insert helper answers with one new track per action. Its position is passed on
    // unchanged, so that the stacking stays as it was drawn.
    const { track, position } = payload as { track: TimelineTrack; position?: number }
    // The helper's duration is counted from the start of the line, so their sum is where the whole
    // drawing ended.
    const clips = track.clips.map((clip) => fitted(clip, line, line.atS + duration))
    return actionWith('ADD_TRACK', { track: { ...track, clips }, position })
  })
  return [...plate, ...layers]
}

/** A found picture in place of the drawing. */
export function pictureActions(state: EditorState, line: GrafikLine, medium: MediaItem): EditorAction[] {
  const { name: title, atS: start, seconds } = line
  // A line of no length still gives a clip of 0.04 s.
  const [id, length] = [`${generateId('clip')}_gfx`, Math.max(SHORTEST_S, seconds)]
  return laid(state, line, planClip({ id, medium, title, start, length, isSilent: true }))
}
