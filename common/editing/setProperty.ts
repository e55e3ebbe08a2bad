import { clipAudioOf } from '@/common/audio'
import { clamp } from '@/common/basics'
import { litWords } from '@/common/captions'
import { freePartOf } from '@/common/frame'
import { dashesAt, shapePropsOf } from '@/common/graphics'
import { isLed } from '@/common/motion'
import {
  type ClipProps,
  type EditorState,
  isOwnField,
  type Keyframe,
  type PropertyRow,
  propertyOfClip,
  propsWithAll,
  settingOfClip,
  type TimelineClip,
} from '@/common/project'
import { firstShadow, textShadowOffset } from '@/common/text'
import { keyframeNear } from './effects/times'
import { withLists, withoutHiding } from './hiding'
import { soundBeside } from './ops/sound'
import type { EditorAction } from './reducer/table'

type Keyed = Pick<TimelineClip, 'id' | 'keyframes'>

/** Keys a value at a time, which counts from the clip's start; a keyframe that stands there keeps its easing. */
export function keyframeAction(
  { fps }: Pick<EditorState, 'fps'>,
  { id: clipId, keyframes }: Keyed,
  property: string,
  time: number,
  value: unknown,
): EditorAction {
  const near = keyframeNear(keyframes?.[property], time, fps || 30)
  if (near)
    return { type: 'ADD_KEYFRAME', payload: { clipId, property, keyframe: { ...near, value } as Keyframe } }
  const keyframe = { time, value, easing: 'ease-in-out' } as Keyframe
  return { type: 'ADD_KEYFRAME', payload: { clipId, property, keyframe, fps: fps || 30 } }
}

/** Without a shape its colour would stay behind the words as a box; the next shape gets it back. */
function shapeColor(
  { backgroundColor = 'transparent', lastShapeColor }: ClipProps,
  shape: unknown,
): ClipProps {
  const isBare = backgroundColor === 'transparent'
  if (shape === 'none')
    return isBare ? {} : { backgroundColor: 'transparent', lastShapeColor: backgroundColor }
  return lastShapeColor ? { ...(isBare && { backgroundColor: lastShapeColor }), lastShapeColor: null } : {}
}

/** What has to be set along with a property so that it shows. */
function alongWith(clip: TimelineClip, name: string, value: unknown, { needs = {} }: PropertyRow): ClipProps {
  // What is switched off or 0 has nothing to show.
  const missing = value ? Object.entries(needs).filter(([other]) => !settingOfClip(clip, other)) : []
  const isShadow = value && ['shadowEnabled', 'shadowColor', 'shadowOpacity'].includes(name)
  const along: ClipProps = {
    ...Object.fromEntries(missing),
    ...withoutHiding(clip, name, value),
    ...(name === 'backgroundShape' ? shapeColor(clip.props ?? {}, value) : {}),
    ...(isShadow ? (firstShadow(clip.props ?? {}) as ClipProps) : {}),
    // Spread over a wide ring, one layer of light is too faint to be seen; a glow that has its ring keeps its strength.
    ...(name === 'glowRadius' && value && !clip.props?.glowRadius && clip.props?.glowLayers == null
      ? { glowLayers: 6 }
      : {}),
  }
  // A shadow told by its distance hides one told by its offset.
  if ((name !== 'shadowX' && name !== 'shadowY') || clip.props?.shadowDistance == null) return along
  const [shadowX, shadowY] = textShadowOffset(clip.props)
  return { ...along, shadowX, shadowY, shadowDistance: null }
}

function setProps(clip: TimelineClip, name: string, value: unknown, row?: PropertyRow): EditorAction {
  const clipId = clip.id
  const path = (row?.at ?? name).replace(/^props\./, '')
  const along: ClipProps = row ? alongWith(clip, name, value, row) : {}
  const { stroke } = shapePropsOf(clip)
  if (path === 'stroke.width' && stroke?.dashArray) along['stroke.dashArray'] = dashesAt(value, stroke)
  if (isOwnField(name) || (!path.includes('.') && Object.keys(along).length === 0))
    return {
      type: 'UPDATE_CLIP_PROPS',
      payload: {
        clipId,
        property: isOwnField(name) ? name : path,
        value,
        ...(freePartOf(clip.props) && { withBox: true }),
      },
    }
  const props = propsWithAll(clip.props ?? {}, withLists(clip, { ...along, [path]: value }))
  // Whoever goes on pulling a slider only changes that one.
  return { type: 'UPDATE_CLIP_PROPS', payload: { clipId, property: path, props } }
}

/**
 * The edits that give a property of a clip a value, wherever it is kept: with its sound, in a caption, on the clip that
 * holds the sound of a film, or in a keyframe at that time after the clip's start, where keyframes decide what is seen.
 */
export function propertyActions(
  state: Pick<EditorState, 'autoKeyframe' | 'fps' | 'tracks' | 'linkedPairs'>,
  clip: TimelineClip,
  name: string,
  value: unknown,
  time = 0,
): EditorAction[] {
  const row = propertyOfClip(clip, name)
  const [home, ...path] = (row?.at ?? '').split('.')
  if (home === 'audio') {
    const sound = soundBeside(state, clip) ?? clip
    if (row?.moves && sound.keyframes?.[name]?.length) {
      const heardAt = clamp(time + clip.start - sound.start, 0, sound.duration)
      return [keyframeAction(state, sound, name, heardAt, value)]
    }
    const audio = { ...clipAudioOf(sound), [path[0]!]: value }
    // A new fade is whole, whatever a cut has left of the last one.
    if (name === 'fadeIn' || name === 'fadeOut') audio[`${name}Cut`] = 0
    return [{ type: 'UPDATE_CLIP_AUDIO', payload: { clipId: sound.id, audio } }]
  }
  if (home === 'captionData') {
    const style = { [path[1]!]: value }
    const words = litWords(clip.captionData!, clip.duration)
    const lit =
      value === 'transparent' ? { style: { isLit: false } } : { style: { ...style, isLit: true }, words }
    const caption = name === 'highlightColor' ? lit : { style }
    return [{ type: 'UPDATE_CAPTION', payload: { clipId: clip.id, caption } }]
  }
  if (name === 'text')
    return [{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: { text: String(value) }, time } }]
  // A line has nothing that could be filled.
  if (name === 'color' && clip.type === 'shape' && shapePropsOf(clip).shape?.shapeType === 'line')
    return propertyActions(state, clip, 'strokeColor', value, time)
  // All of its way goes along, as where it is dragged.
  if (isLed(clip) && name.startsWith('pos')) {
    const payload = { clipId: clip.id, props: { [name]: value }, currentTime: clip.start + time }
    return [{ type: 'UPDATE_CLIP_PROPS_BATCH', payload }]
  }
  const change = setProps(clip, name, value, row)
  if (name === 'emoji' && [clip.props?.emoji, clip.props?.stickerName].includes(clip.title))
    return [change, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, property: 'title', value } }]
  const isKeyed =
    value !== undefined && (clip.keyframes?.[name]?.length || (state.autoKeyframe && (!row || row.moves)))
  return isKeyed ? [keyframeAction(state, clip, name, time, value), change] : [change]
}
