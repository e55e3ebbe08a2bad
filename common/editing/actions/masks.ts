/*
 * Changes what covers, cuts or bends a clip's picture: Bézier masks, roto masks, paint strokes,
 * puppet pins, guide layers and track mattes. Mask edits pass through nested helpers, from a
 * vertex to its mask and from there to the clip, and the outer ones hand back what they got if the
 * index is out of range. The largest part ties a mask to a tracked movement by writing the mask's
 * path as keyframes. Masks and effects are linked by id, so removing or replacing a mask also has
 * to mend the effects that name it.
 */
import { generateId } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import { backThroughMatrix, clipAtTime, layOut, matrixOf, throughMatrix } from '@/common/layout'
import { isLed } from '@/common/motion'
import {
  type BezierMask,
  type EditorState,
  isInClip,
  type MaskVertex,
  type PaintStroke,
  type PuppetPin,
  SAME_TIME_S,
  sharedTime,
  type TimelineClip,
} from '@/common/project'
import { IDENTITY } from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import {
  allClips,
  changeEntry,
  findClip,
  mapList,
  updateClipById,
  withEntry,
  withoutEntry,
  withPart,
} from '../ops/find'
import { keyframesOf, setKeyframeAt } from '../ops/keyframes'
import { withoutHeld } from '../ops/locks'
import { soundBeside } from '../ops/sound'
import { merging, step } from '../reducer/definition'
import { clipStep, flipping, type OfClip, onClip, putting } from './clipField'
import { withProps } from './props'

/** Neither the picture nor the sound of a guide is in the film; a locked sound holds nothing back. */
function withGuide(state: EditorState, { clipId, guideLayer }: { clipId: string; guideLayer?: boolean }) {
  const clip = findClip(state.tracks, clipId)?.clip
  if (!clip) return state
  // Without a given value the picture's own flag is flipped. The result is worked out once and
  // used for the sound too, so both end up equal even if they differed before.
  const change = { guideLayer: guideLayer ?? !clip.guideLayer }
  const [sound] = withoutHeld(state, [soundBeside(state, clip)?.id ?? ''], 0)
  return updateClipById(updateClipById(state, clipId, change), sound, change)
}

interface MaskTarget {
  maskId: string
}

/**
 * Finds the mask by id within the clip's list; the change gets the whole payload along with it.
 */
const onMask = <More>(change: (mask: BezierMask, payload: More) => BezierMask) =>
  onClip((clip, payload: MaskTarget & More) =>
    changeEntry(clip, 'bezierMasks', payload.maskId, (mask) => change(mask, payload)),
  )

type AtVertex = { vertexIndex: number }

/**
 * The check keeps bad indexes out before the array methods see them: with four vertices, 4 would
 * make with() throw, and -1 would reach the last vertex.
 */
const onVertices = <More = object>(change: (all: MaskVertex[], payload: AtVertex & More) => MaskVertex[]) =>
  onMask((mask, payload: AtVertex & More) =>
    payload.vertexIndex in mask.vertices ? { ...mask, vertices: change(mask.vertices, payload) } : mask,
  )

/** Moves the mask's path over its picture as a tracker moved on the canvas. It fits the picture at `time` of its clip. */
function linkToTracker(
  state: EditorState,
  payload: OfClip & MaskTarget & { trackerPointId?: string; time?: number },
): EditorState {
  const clip = findClip(state.tracks, payload.clipId)?.clip
  const clips = allClips(state.tracks)
  // Counts clips that overlap this one for longer than the tolerance, so a neighbour that merely
  // touches its edge is not taken for its tracker.
  const isBeside = (one: TimelineClip) => isLed(one) && sharedTime(one, clip!) > SAME_TIME_S
  const isSeen = (one: TimelineClip) =>
    isBeside(one) && isInClip(one, { time: clip!.start + payload.time! - one.start })
  // A clip that is led itself comes first. Otherwise the last led clip in the picture at the given
  // time is used, and failing that the last one that overlaps at some point.
  const tracked = clip && (isLed(clip) ? clip : (clips.findLast(isSeen) ?? clips.findLast(isBeside)))
  if (!tracked) return state
  // Each axis has keyframes only where its own way turns.
  const times = ['posX', 'posY'].flatMap((key) => keyframesOf(tracked, key).map(({ time }) => time))
  // Both axes can turn at the same moment, so duplicates go before sorting.
  const turns = [...new Set(times)].toSorted((a, b) => a - b)
  // Added to a time in the tracked clip, this gives the time in the masked clip. If the tracked
  // clip starts at 6 s and the masked one at 4 s, the shift is 2 and a turn at 1 s becomes a mask
  // keyframe at 3 s.
  const shift = tracked.start - clip.start
  // The moment at which the path fits, counted in the tracked clip. Without a given time it is the
  // first turn.
  const drawn = payload.time === undefined ? turns[0]! : payload.time - shift
  // How far the tracker has moved since the path was drawn; at that moment itself it is 0.
  const offset = (key: 'posX' | 'posY', time: number) => {
    const at = (moment: number) => Number(keyframeValueAt(tracked.keyframes, key, moment, 0))
    return at(time) - at(drawn)
  }
  // The sizes are divided by below, so a canvas without a size counts as 1.
  const frame = { width: state.canvasWidth || 1, height: state.canvasHeight || 1 }
  /** Leads from the clip's own frame, in which its masks lie, to the canvas. */
  const placeAt = (since: number) => {
    // `since` counts from the start of the tracked clip, not of the masked one.
    const time = tracked.start + since
    const active = (one: TimelineClip) => clipAtTime(one as ActiveClip, time)
    // Only what is in the picture leads others.
    const there = clips.filter((one) => isInClip(one, { time: time - one.start }))
    const scene = { ...frame, time, fps: state.fps, clips: there.map(active), tracks: state.tracks }
    // The layout is worked out anew for the asked time, because the masked clip may itself move or
    // be led by others.
    return matrixOf(layOut(active(clip), scene).steps, scene) ?? IDENTITY
  }
  const led = onMask((mask) => {
    // The first vertex stands for the whole path, which is shifted without being turned or scaled.
    // A mask without vertices has nothing to follow with.
    const [first] = mask.vertices
    if (!first) return mask
    // Vertices are percentages of the frame, matrices work in pixels from its centre: x = 75 on a
    // width of 1920 is 480.
    const from = { x: (first.x / 100 - 0.5) * frame.width, y: (first.y / 100 - 0.5) * frame.height }
    const seen = throughMatrix(placeAt(drawn), from)
    const vertices = turns.map((time) => {
      const now = { x: seen.x + offset('posX', time), y: seen.y + offset('posY', time) }
      // The way back uses the clip's place at this turn, so its own movement is not added to the
      // tracker's. If there is no way back, the vertex stays where it was.
      const to = backThroughMatrix(placeAt(time))?.(now) ?? from
      // Back to percentages: 192 pixels on a width of 1920 shift the path by 10.
      const [dx, dy] = [(100 * (to.x - from.x)) / frame.width, (100 * (to.y - from.y)) / frame.height]
      // Handles are kept relative to their vertex.
      const moved = mask.vertices.map((vertex) => ({ ...vertex, x: vertex.x + dx, y: vertex.y + dy }))
      return { time: time + shift, vertices: moved }
    })
    return withPart(mask, 'keyframes', { vertices })
  })
  return led(state, payload)
}

/** What was limited to a mask that is gone acts on the whole picture, and says so. */
const withoutMask = (clip: TimelineClip, maskId: string) =>
  mapList(clip, 'effectInstances', (effect) =>
    effect.maskIds?.includes(maskId)
      ? { ...effect, maskIds: effect.maskIds.filter((id) => id !== maskId) }
      : effect,
  )

const isRoto = (id: string) => id.startsWith('roto-')

/** The roto brush goes on with the clip's last mask; a new try takes the place of the one before, for effects too. */
function withRotoMask(clip: TimelineClip, { mask }: { mask: BezierMask }): TimelineClip {
  const others = (clip.bezierMasks ?? []).filter(({ id }) => !isRoto(id))
  // Effects limited to an earlier roto mask now name the new one, and their other masks stay.
  // Without this they would point to an id that is gone.
  const effectInstances = clip.effectInstances?.map((effect) =>
    effect.maskIds?.some(isRoto)
      ? { ...effect, maskIds: [...effect.maskIds.filter((id) => !isRoto(id)), mask.id] }
      : effect,
  )
  // The new mask goes to the end of the list. A clip without effects gets no empty effectInstances
  // entry.
  return { ...clip, bezierMasks: [...others, mask], ...(effectInstances && { effectInstances }) }
}

interface PinTarget {
  pinId: string
}

const changePin = (clip: TimelineClip, pinId: string, updates: Partial<PuppetPin>) =>
  changeEntry(clip, 'puppetPins', pinId, (pin) => ({ ...pin, ...updates }))

interface TrackMatte {
  /** Without it, the clip keeps the one that it has. */
  sourceClipId?: TimelineClip['trackMatteSource']
  type?: TimelineClip['trackMatteType']
}

/**
 * The order of id and spread differs on purpose of use: a paint stroke may bring its own id, while
 * a puppet pin gets a new one regardless. A clip cannot be its own matte, and one without a matte
 * source loses its matte type too. An emptied paint list is stored as undefined.
 */
export const maskActions = {
  ADD_BEZIER_MASK: clipStep((clip, { mask }: { mask: BezierMask }) => withEntry(clip, 'bezierMasks', mask)),
  UPDATE_BEZIER_MASK: merging(
    onMask((mask, { updates }: { updates: Partial<BezierMask> }) => ({ ...mask, ...updates })),
    'Bezier-Maske',
  ),
  REMOVE_BEZIER_MASK: clipStep((clip, { maskId }: MaskTarget) =>
    withoutMask(withoutEntry(clip, 'bezierMasks', maskId), maskId),
  ),
  UPDATE_BEZIER_MASK_VERTEX: merging(
    onVertices((all, { vertexIndex: at, updates }: AtVertex & { updates: Partial<MaskVertex> }) =>
      all.with(at, { ...all[at]!, ...updates }),
    ),
    'Bezier-Punkt',
  ),
  REMOVE_BEZIER_MASK_VERTEX: step(onVertices((all, { vertexIndex }) => all.toSpliced(vertexIndex, 1))),
  SET_BEZIER_MASK_KEYFRAME: step(
    onMask((mask, { time, vertices }: { time: number; vertices: MaskVertex[] }) =>
      withPart(mask, 'keyframes', { vertices: setKeyframeAt(mask.keyframes?.vertices, { time, vertices }) }),
    ),
  ),
  LINK_MASK_TO_TRACKER: step(linkToTracker, 'Maske mit Tracking verknüpfen'),
  SET_ROTO_MASK: clipStep(withRotoMask),

  ADD_PAINT_STROKE: clipStep((clip, { stroke }: { stroke: PaintStroke }) =>
    withEntry(clip, 'paintStrokes', { id: generateId('stroke'), durationType: 'all', ...stroke }),
  ),
  CLEAR_PAINT_STROKES: clipStep((clip) => ({ ...clip, paintStrokes: undefined }), 'Gemaltes entfernt'),
  ADD_PUPPET_PIN: clipStep((clip, { pin }: { pin: Omit<PuppetPin, 'id'> }) =>
    withEntry(clip, 'puppetPins', { ...pin, id: generateId('pin') }),
  ),
  MOVE_PUPPET_PIN: merging(
    onClip((clip, { pinId, x, y }: PinTarget & { x: number; y: number }) => changePin(clip, pinId, { x, y })),
  ),
  REMOVE_PUPPET_PIN: clipStep((clip, { pinId }: PinTarget) => withoutEntry(clip, 'puppetPins', pinId)),
  UPDATE_PUPPET_PIN: clipStep((clip, { pinId, updates }: PinTarget & { updates: Partial<PuppetPin> }) =>
    changePin(clip, pinId, updates),
  ),
  SET_RESPONSIVE_PIN: clipStep(
    (clip, { pin }: { pin: string }) => withProps(clip, { responsivePin: pin }),
    'Ankerpunkt',
  ),
  SET_GUIDE_LAYER: step(withGuide, 'Hilfsebene'),
  TOGGLE_GUIDE_LAYER: step(withGuide, 'Hilfsebene umschalten'),
  /** Another clip's picture cuts this one out; without one it is whole again. */
  SET_TRACK_MATTE: clipStep(
    (clip, { sourceClipId = clip.trackMatteSource, type = 'alpha' }: TrackMatte) =>
      clip.id === sourceClipId
        ? clip
        : { ...clip, trackMatteSource: sourceClipId, trackMatteType: sourceClipId ? type : undefined },
    'Schablone',
  ),
  SET_PRESERVE_TRANSPARENCY: step(putting('preserveTransparency', 'enabled'), 'Transparenz erhalten'),
  TOGGLE_CONTINUOUSLY_RASTERIZE: step(flipping('continuouslyRasterize'), 'Immer scharf zeichnen'),
}
