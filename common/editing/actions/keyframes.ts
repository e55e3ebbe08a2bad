/*
 * Turns keyframe edits into new editor state: adding, moving, easing, reversing and replacing the
 * keyframes of a clip property, along with timed texts, expressions and drawn motion. Two helpers
 * nest: one finds a single keyframe and hands its change to the other, which reads the property's
 * list from the clip and writes the result back. A target that matches nothing returns the list it
 * got, which leaves the clip object as it was. The table at the end wraps these functions into
 * reducer steps with their history labels. Edits that move a keyframe sort the list again, because
 * reversing reads its first and last entries as the ends of the animation.
 */
import { DEFAULT_BEZIER_HANDLES } from '@/common/easing'
import { sketchedKeyframes } from '@/common/keyframes'
import { withoutBox } from '@/common/layout'
import {
  type BezierHandles,
  type ClipExpression,
  type ClipProps,
  canvasOf,
  clipPropertyLabel,
  type EasingName,
  type EditorState,
  isSameTime,
  type Keyframe,
  mediumOf,
  propertyOfClip,
  type TimelineClip,
} from '@/common/project'
import { onFrame } from '@/common/time'
import { clipTitle, formatMinSec, labelled } from '../history/names'
import { updateClipById } from '../ops/find'
import {
  byTime,
  type KeyframeTarget,
  keyframeIndexOf,
  keyframesOf,
  setKeyframeAt,
  withKeyframes,
} from '../ops/keyframes'
import { withRemap } from '../ops/remapSwitch'
import { leaving, merging, silent, step } from '../reducer/definition'
import { clipStep, onClip, putting } from './clipField'
import { laidOutIn, withProps } from './props'

interface PropertyTarget {
  clipId: string
  property: string
}

/** Changes the keyframes of a property. */
const onList = <More = object>(
  change: (list: Keyframe[], payload: PropertyTarget & More, clip: TimelineClip) => Keyframe[],
) =>
  onClip((clip, payload: PropertyTarget & More) => {
    const list = keyframesOf(clip, payload.property)
    const next = change(list, payload, clip)
    // Identity decides: a change that hands back the list it got leaves the clip as it is.
    // Callbacks therefore have to build a new list instead of editing this one in place.
    return next === list ? clip : withKeyframes(clip, payload.property, next)
  })

/** Changes one keyframe of a list; the list stays the same when there is no such keyframe. */
const onKeyframe = <More>(change: (keyframe: Keyframe, payload: More) => Keyframe) =>
  onList((list, payload: KeyframeTarget & More) => {
    const index = keyframeIndexOf(list, payload)
    // The copy made by with() is what gets sorted, not the array in the state. Sorting matters for
    // a new time: of keyframes at 1, 2 and 3 s, moving the first to 2.5 s gives 2, 2.5, 3, so an
    // index from before may now mean another keyframe.
    return index < 0 ? list : list.with(index, change(list[index]!, payload)).sort(byTime)
  })

type Easing = { easing: EasingName; bezierHandles?: BezierHandles }

/** Only a Bézier curve has handles; any other easing drops them. */
function withEasing(keyframe: Keyframe, { easing, bezierHandles }: Easing): Keyframe {
  // Both stored forms of a curve are taken out first, so the result carries one of them at most.
  const { bezierHandles: old, bezierPoints, ...rest } = keyframe
  if (easing !== 'bezier') return { ...rest, easing }
  // New handles win over the keyframe's own. A curve that has just bezierPoints keeps them, and a
  // keyframe with neither gets a copy of the defaults instead of the shared object.
  const handles = bezierHandles ?? old ?? (bezierPoints ? undefined : { ...DEFAULT_BEZIER_HANDLES })
  return handles ? { ...rest, easing, bezierHandles: handles } : { ...rest, easing, bezierPoints }
}

const setEasing = onKeyframe(withEasing)

/**
 * Without a frame rate, or with 0, the new time is taken as it comes.
 */
const moveKeyframe = onKeyframe((keyframe, { newTime, fps }: { newTime: number; fps?: number }) => ({
  ...keyframe,
  time: fps ? onFrame(newTime, fps) : newTime,
}))

const MIRRORED: Partial<Record<EasingName, EasingName>> = { 'ease-in': 'ease-out', 'ease-out': 'ease-in' }

/**
 * Turns the curve by half a turn: its end becomes its start. Handles out (0.2, 0) and in (0.6, 1)
 * become out (0.4, 0) and in (0.8, 1).
 */
const mirrorHandles = ({ outX = 0, outY = 0, inX = 1, inY = 1 }: BezierHandles): BezierHandles => ({
  outX: 1 - inX,
  outY: 1 - inY,
  inX: 1 - outX,
  inY: 1 - outY,
})

/**
 * The same animation backwards, as far as it runs in the clip: a cut leaves keyframes outside. A keyframe shapes the
 * way to the next one, so easings move up by one.
 */
function reverse(list: Keyframe[], _target: PropertyTarget, { duration }: TimelineClip): Keyframe[] {
  const from = Math.max(0, list[0]?.time ?? 0)
  const to = Math.min(duration, list.at(-1)?.time ?? 0)
  // Fewer than two keyframes, or none of their span inside the clip, leave nothing to turn round.
  if (list.length < 2 || from >= to) return list
  // Mirrors around the middle of the visible part: keyframes at 1, 2 and 4 s in a clip of 5 s give
  // a span of 5 and land at 1, 3 and 4 s. With -2 and 6 s in a clip of 4 s, the span is 4 and they
  // swap places.
  const span = from + to
  const reversed = list.toReversed()
  return reversed.map((keyframe, index) => {
    const { easing: _, bezierHandles: __, bezierPoints: ___, ...rest } = keyframe
    // In the reversed list the next entry is the one that came before in time, and its easing
    // shaped the way to this keyframe. The last entry has no such neighbour and becomes linear.
    const segment = reversed[index + 1]
    const easing = segment?.easing ?? 'linear'
    return {
      ...rest,
      time: span - keyframe.time,
      easing: MIRRORED[easing] ?? easing,
      ...(segment?.bezierHandles && { bezierHandles: mirrorHandles(segment.bezierHandles) }),
    }
  })
}

interface SketchSample {
  time: number
  posX: number
  posY: number
}

/** Pixels that fewer keyframes may cost. */
const SKETCH_TOLERANCE = 4

function applySketch(state: EditorState, { clipId, samples }: { clipId: string; samples: SketchSample[] }) {
  if (samples.length < 2) return state
  const drawn = updateClipById(state, clipId, (clip) => {
    // Samples carry timeline times, while keyframes count from the clip's start: with a clip at 10
    // s, a sample at 12 s lies at 2 s. The samples must come in time order, since the first and
    // last one inside are taken as the ends.
    const inside = samples
      .map((sample) => ({ ...sample, time: sample.time - clip.start }))
      .filter((sample) => sample.time >= 0 && sample.time <= clip.duration)
    const [from, to] = [inside[0]?.time, inside.at(-1)?.time]
    if (from === undefined || to === undefined || from === to) return clip
    // A small picture would leave the box of the frame that it is limited to on its way.
    const medium = mediumOf(clip, state.media)
    const free = withProps(clip, withoutBox(clip, medium, canvasOf(state)))
    return (['posX', 'posY'] as const).reduce((next, property) => {
      const path = inside.map((sample) => ({ time: sample.time, value: sample[property] }))
      // Replaces just the stretch that was drawn: a sketch from 1 to 3 s leaves keyframes at 0.5
      // and 4 s alone.
      const outside = keyframesOf(next, property).filter(({ time }) => time < from || time > to)
      const sketched = sketchedKeyframes(path, SKETCH_TOLERANCE)
      return withKeyframes(next, property, [...outside, ...sketched].sort(byTime))
    }, free)
  })
  // Drawing mode ends here even if the clip itself did not change.
  return { ...drawn, motionSketchActive: false }
}

interface SourceText {
  time: number
  value: string
}

/**
 * Without keyframes in the payload, the property's list is emptied.
 */
const setList = onList((_, { keyframes }: { keyframes?: Keyframe[] }) => keyframes ?? [])

/** A clip that keeps these of a property's keyframes. What is seen or heard stays when the last one goes. */
export function keepingKeyframes(
  clip: TimelineClip,
  property: string,
  isKept: (keyframe: Keyframe, index: number) => boolean,
): TimelineClip {
  const list = keyframesOf(clip, property)
  const rest = list.filter(isKept)
  if (rest.length === list.length) return clip
  const row = propertyOfClip(clip, property)
  // Fewer entries were kept than there were, so a first one exists. If several go at once, its
  // value is the one that stays.
  const still = { [property]: list[0]!.value }
  if (rest.length > 0 || !row) return withKeyframes(clip, property, rest)
  // A property whose row has `at` rests in the clip's audio, others in its props. The value is
  // written there before the list is emptied.
  const changed = row.at ? { ...clip, audio: { ...clip.audio, ...still } } : withProps(clip, still)
  return withKeyframes(changed, property, rest)
}

type ByIndex = PropertyTarget & { keyframeIndex: number }

/**
 * Entries that take a whole list, such as SET_KEYFRAMES or SMOOTH_KEYFRAMES, store it unsorted, so
 * the caller must send it in time order. UPDATE_KEYFRAME_TIME renames its `time` to newTime and
 * leaves it out of the target, so the keyframe is found by index and not by the time it is to move
 * to.
 */
export const keyframeActions = {
  ADD_KEYFRAME: step(
    onList((list, { keyframe, fps }: { keyframe: Keyframe; fps?: number }) =>
      setKeyframeAt(list, fps ? { ...keyframe, time: onFrame(keyframe.time, fps) } : keyframe),
    ),
    ({ clipId, property, keyframe }, after, before) =>
      labelled(
        'Keyframe',
        clipTitle(clipId, after, before),
        `${clipPropertyLabel(property ?? '')} bei ${formatMinSec(keyframe?.time)}`.trim(),
      ),
  ),
  REMOVE_KEYFRAME: clipStep(
    (clip, { property, time, keyframeId }: { property: string; time: number; keyframeId?: string }) =>
      keepingKeyframes(clip, property, (keyframe) =>
        keyframeId ? keyframe.id !== keyframeId : !isSameTime(keyframe.time, time),
      ),
    'Keyframe entfernen',
  ),
  MOVE_KEYFRAME: merging(moveKeyframe, 'Keyframe verschieben'),
  SET_KEYFRAME_VALUE: merging(
    onKeyframe((keyframe, { value }: { keyframeIndex: number } & Pick<Keyframe, 'value'>) => ({
      ...keyframe,
      value,
    })),
    'Keyframe-Wert',
  ),
  SET_KEYFRAME_EASING: step(setEasing, 'Keyframe-Easing'),
  UPDATE_KEYFRAME_EASING: step((state, payload: ByIndex & Easing) => setEasing(state, payload)),
  UPDATE_KEYFRAME_TIME: step((state, { time: newTime, ...target }: ByIndex & { time: number }) =>
    typeof newTime === 'number' ? moveKeyframe(state, { ...target, newTime, fps: state.fps || 30 }) : state,
  ),
  SET_KEYFRAMES: step((state, payload: PropertyTarget & { keyframes?: Keyframe[] }) =>
    payload?.clipId && payload.property ? setList(state, payload) : state,
  ),
  REVERSE_KEYFRAMES: step(onList(reverse)),
  SMOOTH_KEYFRAMES: step(onList((_, { smoothedKeyframes: calm }: { smoothedKeyframes: Keyframe[] }) => calm)),
  SET_ROVING_KEYFRAMES: step(
    onList((list, { newTimes }: { newTimes: number[] }) =>
      list.map((keyframe, index) => ({ ...keyframe, time: newTimes[index] ?? keyframe.time })).sort(byTime),
    ),
  ),
  AUDIO_TO_KEYFRAMES: step(setList),
  UPDATE_CLIP_KEYFRAMES: merging(putting('keyframes'), 'Keyframes'),
  ADD_SOURCE_TEXT_KEYFRAME: clipStep((clip, { time, value }: SourceText, state) => {
    const sourceTextKeyframes = setKeyframeAt(clip.sourceTextKeyframes, { time, value })
    return laidOutIn(state, clip, { ...clip, sourceTextKeyframes })
  }),
  /** All words that follow each other in a title, in place of those before. */
  SET_SOURCE_TEXTS: clipStep((clip, { texts }: { texts: SourceText[] }, state) => {
    // Keyframes of `content` are dropped, so that the new texts are not joined by an older
    // animation of the same words.
    const { content: _, ...keyframes } = clip.keyframes ?? {}
    return laidOutIn(state, clip, { ...clip, keyframes, sourceTextKeyframes: texts.toSorted(byTime) })
  }),
  SET_TIME_REMAP: leaving(
    clipStep((clip, { enabled, keyframes }: { enabled: boolean; keyframes: Keyframe<number>[] }) =>
      withRemap(clip, enabled, keyframes),
    ),
  ),
  SET_EXPRESSION: clipStep(
    (clip, { propertyName, expression }: { propertyName: string; expression: ClipExpression | null }) => {
      // Takes the property's own expression out of the rest; with a null expression nothing is put
      // back, which removes it.
      const { [propertyName]: own, ...others } = clip.props?.expressions ?? {}
      // A piece of a clip that was cut goes on from where it was.
      const { headStart, length } = (own?.type === expression?.type && own) || {}
      // The two kept values come after the spread and so override those in the payload. A change
      // of type leaves both undefined.
      const next = expression && { [propertyName]: { ...expression, headStart, length } }
      return withProps(clip, { expressions: { ...others, ...next } })
    },
  ),
  UPDATE_CLIP_ANIMATION: merging(putting('animation'), 'Animation'),
  APPLY_MOTION_SKETCH: step(applySketch, 'Gezeichnete Bewegung'),
  SET_MOTION_SKETCH_MODE: silent((state, active: boolean) => ({
    ...state,
    motionSketchActive: Boolean(active),
  })),
  SET_FRAME_BLENDING: step(putting('frameBlending', 'mode'), 'Frame-Mischung'),
  APPLY_TEXT_STYLE_PRESET: clipStep(
    (clip, { presetId, styleProps }: { presetId: string; styleProps: ClipProps }, state) =>
      laidOutIn(state, clip, withProps(clip, { ...styleProps, appliedStylePresetId: presetId })),
  ),
}
