import { drawnAt } from '@/common/audio'
import { filterValues, pick } from '@/common/basics'
import { splitAnew } from '@/common/layout'
import {
  type ClipProps,
  canvasOf,
  clipIs,
  clipPropertiesOf,
  type EditorState,
  hasPlace,
  isFreeDurationClip,
  isInClip,
  mediumOf,
  type SpeedSettings,
  selectedClipIdsOf,
  showsMedium,
  type TimelineClip,
} from '@/common/project'
import { soundsAlong } from '../along'
import { takesEffects } from '../effects/takers'
import { pushApart } from '../ops/apart'
import { withMasksOf } from '../ops/effectMasks'
import { findClip, mapAllClips } from '../ops/find'
import { effectsBesideGrade, gradeOf, withEffects, withGrade } from '../ops/grade'
import { soundsOf, soundsOfAll } from '../ops/links'
import { withoutHeld } from '../ops/locks'
import { withShapeMaskOf } from '../ops/masksWithPicture'
import { soundsMeant } from '../ops/sound'
import { laidOutIn, withPropsAt } from './props'
import { changeSpeed } from './speed'

/** Whether a clip stands in space belongs to how it is turned there. */
const TRANSFORM_KEYS = ['x', 'y', 'enable3D', ...clipPropertiesOf('place', 'stretch', 'space')]
/** What is held at a side of the frame has its place there, and what is free isn't moved from one. */
const FREE: ClipProps = { responsive: undefined, responsivePin: undefined }
/** The part of the frame that a picture fills; a title would be cut by it. */
const splitKeysOf = ({ props }: TimelineClip) => [
  ...['splitLayout', 'cropX', 'cropY', 'cropW', 'cropH'],
  ...((props?.splitLayout ?? 'none') === 'none' ? [] : ['clipRect']),
]
const SOUND_KEYS = clipPropertiesOf('sound')

type Paste = (to: TimelineClip, from: TimelineClip, state: EditorState) => TimelineClip

const pasteProps =
  (keys: readonly string[], usual: ClipProps = {}): Paste =>
  (to, from, state) => {
    const props = { ...usual, ...pick({ ...from.props }, [...keys, ...Object.keys(usual)]) }
    if (!hasPlace(to)) return to
    // Where nobody sees which keyframe would change, the value is meant for the whole clip.
    const keyframes = isInClip(to, { time: state.playheadPosition - to.start })
      ? to.keyframes
      : filterValues(to.keyframes, (_, name) => !(name in props))
    return withPropsAt({ ...state, autoKeyframe: false }, { ...to, keyframes }, props, state.playheadPosition)
  }

/** The copied clip as it fills its part of the frame with the other one's picture. */
function laidFor(to: TimelineClip, from: TimelineClip, state: EditorState): TimelineClip {
  const frame = canvasOf(state)
  const here = { frame, medium: mediumOf(from, state.media) }
  const props = { ...to.props, rotation: from.props?.rotation }
  const there = { frame, medium: mediumOf(to, state.media), props }
  return { ...from, props: { ...from.props, ...splitAnew(from, here, there) } }
}

/** A longer name at the side where the copied one is held needs more room there. */
const besideAs: Paste = (from, to, state) =>
  to.props?.responsive?.isFitted ? laidOutIn(state, from, to) : to

/** What each attribute group takes from the copied clip for a picture. */
const PICTURE = {
  opacity: pasteProps(['opacity']),
  transform: (to, from, state) => ({
    ...(showsMedium(to)
      ? pasteProps([...TRANSFORM_KEYS, ...splitKeysOf(from)], FREE)(to, laidFor(to, from, state), state)
      : besideAs(from, pasteProps(TRANSFORM_KEYS, FREE)(to, from, state), state)),
    ...(hasPlace(to) && from.enable3D !== undefined && { enable3D: from.enable3D }),
  }),
  colorGrade: (to, from) => withGrade(to, gradeOf(from)),
  effects: (to, from) =>
    takesEffects(to)
      ? {
          ...withEffects(withMasksOf(to, from, true), effectsBesideGrade(from)),
          effects: structuredClone(from.effects ?? []),
        }
      : to,
  blendMode: (to, from) => (hasPlace(to) ? { ...to, blendMode: from.blendMode ?? 'normal' } : to),
} satisfies Record<string, Paste>

const pasteMask: Paste = (to, from, state) =>
  hasPlace(to) ? withMasksOf(withShapeMaskOf(to, from, state), from, false) : to

/** Who is heard keeps the course of its volume, unless the copied one is drawn too. */
const withoutWays = (clip: TimelineClip): TimelineClip =>
  hasPlace(clip) ? { ...clip, keyframes: pick({ ...clip.keyframes }, SOUND_KEYS) } : clip

function pasteKeyframes(to: TimelineClip, from: TimelineClip, fromSound: TimelineClip): TimelineClip {
  const copied = hasPlace(to) ? from.keyframes : pick({ ...fromSound.keyframes }, SOUND_KEYS)
  return { ...to, keyframes: { ...to.keyframes, ...structuredClone(copied) } }
}

/** How loud it is, not whether it is heard at all: a picture with its sound beside it is silent. */
function pasteSound(to: TimelineClip, from: TimelineClip): TimelineClip {
  if (!from.audio) return to
  // The rest of a cut fade goes on from the clip before, which another clip doesn't follow.
  const { fadeInCut, fadeOutCut, muted: _, effects, ...audio } = from.audio
  const muted = to.audio?.muted
  // A gain that was measured for one recording fits no other.
  const { autoLevel: __, ...others } = effects ?? {}
  const autoLevel = to.audio?.effects?.autoLevel
  const drawn = drawnAt(to, audio.volume ?? 100)
  return {
    ...to,
    ...(drawn.length > 0 && { keyframes: { ...to.keyframes, volume: drawn } }),
    audio: {
      ...structuredClone(audio),
      ...((effects || autoLevel) && {
        effects: structuredClone({ ...others, ...(autoLevel && { autoLevel }) }),
      }),
      ...(fadeInCut && { fadeIn: 0 }),
      ...(fadeOutCut && { fadeOut: 0 }),
      ...(muted !== undefined && { muted }),
    },
  }
}

/** All that is heard of the copied clip, also where that lies beside its picture. */
export function copiedSounds(state: EditorState): TimelineClip[] {
  const { clipboard, clipboardOrigin } = state
  const source = clipboard?.[0]
  if (!source) return []
  const names = soundsOf(clipboardOrigin ?? state, source.id)
  const beside = clipboard.filter(({ id }) => names.includes(id))
  return beside.length > 0 ? beside : soundsMeant(state, source)
}

/** What stands still has no speed, only a length. */
export const hasSpeed = (clip: TimelineClip) => !isFreeDurationClip(clip) && !clip.isFreezeFrame

/** Clips as fast as another one. Comes first: what moves on the copied clip is told in its own time. */
function atSpeedOf(
  state: EditorState,
  speed: SpeedSettings,
  chosen: readonly string[],
  targets: ReadonlySet<string>,
): EditorState {
  // Sounds follow their pictures, also locked ones.
  const led = soundsOfAll(state, new Set(chosen))
  const clipIds = [...targets].filter((id) => !led.has(id) && hasSpeed(findClip(state.tracks, id)!.clip))
  const retimed = changeSpeed(state, clipIds, { speed })
  const apart = retimed.tracks
    .filter((track) => track.clips.some(({ id }) => targets.has(id)))
    .reduce((next, track) => pushApart(next, track.id), retimed)
  return soundsAlong(state, apart)
}

type Attribute = keyof typeof PICTURE | 'mask' | 'audio' | 'keyframes' | 'speed'

export function pasteAttributes(
  state: EditorState,
  { attributes }: { attributes: Partial<Record<Attribute, boolean>> },
): EditorState {
  const [source] = state.clipboard ?? []
  const copied = copiedSounds(state)
  if (!source) return state
  const isCopied = (id: string) => id === source.id || copied.some((sound) => sound.id === id)
  const chosen = selectedClipIdsOf(state).filter((id) => !isCopied(id))
  const targets = new Set(withoutHeld(state, chosen))
  if (!targets.size) return state
  const isTimed = attributes.speed && hasSpeed(source)
  const fast = isTimed && source.speed ? atSpeedOf(state, source.speed, chosen, targets) : state
  const sounds = [...targets]
    .map((id) => findClip(fast.tracks, id)!.clip)
    .filter((clip) => clipIs(clip, 'heard'))
    .flatMap((clip) => [
      ...soundsMeant(fast, clip).map(({ id }) => id),
      ...(copied.length > 1 ? soundsOf(fast, clip.id) : []),
    ])
  const heard = new Set(withoutHeld(fast, sounds, 0))
  const homes = state.clipboardOrigin?.trackIds ?? {}
  /** Of a camera's sound and a recorder's each takes what was copied of its own. */
  const soundFor = ({ id }: TimelineClip) =>
    copied.find((sound) => homes[sound.id] === findClip(fast.tracks, id)!.track.id) ?? copied[0]!
  const wanted = Object.entries(PICTURE).filter(([name]) => attributes[name as Attribute])
  return mapAllClips(fast, (clip) => {
    const louder = attributes.audio && heard.has(clip.id) ? pasteSound(clip, soundFor(clip)) : clip
    if (!targets.has(clip.id)) return louder
    // What moved before holds no pasted value back.
    const still = attributes.keyframes ? withoutWays(louder) : louder
    const shown = wanted.reduce((next, [, paste]) => paste(next, source, fast), still)
    const moving = attributes.keyframes ? pasteKeyframes(shown, source, soundFor(clip)) : shown
    // It is made to fit with its keyframes.
    return attributes.mask ? pasteMask(moving, source, fast) : moving
  })
}
