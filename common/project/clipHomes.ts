import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

/** What people call properties of a clip and the clip itself holds, by the names that they use. */
export const OWN_FIELDS = {
  blendMode: 'blendMode',
  title: 'title',
  notes: 'notes',
  locked: 'locked',
  parentId: 'parentClipId',
  compositionId: 'compositionId',
} as const satisfies Record<string, keyof TimelineClip>

export const isOwnField = (name: string): name is keyof typeof OWN_FIELDS => Object.hasOwn(OWN_FIELDS, name)

const NAMES = Object.keys(OWN_FIELDS) as (keyof typeof OWN_FIELDS)[]

/** A drawn volume is keyed like everything else. */
function withKeyedVolume(clip: TimelineClip): TimelineClip {
  const { audio, keyframes } = clip
  if (!isRecord(audio) || !Array.isArray(audio.volumeKeyframes)) return clip
  const { volumeKeyframes: drawn, ...sound } = audio
  const isKeyed = drawn.length === 0 || Boolean(isRecord(keyframes) && keyframes.volume?.length)
  return { ...clip, audio: sound, ...(!isKeyed && { keyframes: { ...keyframes, volume: drawn } }) }
}

/** A clip from older projects and from others, each fact in its one place. */
export function inOnePlace(clip: TimelineClip): TimelineClip {
  const { text, ...next } = withKeyedVolume(clip) as TimelineClip & { text?: unknown }
  // Nobody has looked yet whether a file is sound.
  const props: Record<string, unknown> = isRecord(clip.props) ? { ...clip.props } : {}
  if (typeof text === 'string') props.text ||= text
  for (const name of NAMES) {
    const value = props[name]
    const field = OWN_FIELDS[name]
    delete props[name]
    if (value != null && (next[field] == null || next[field] === false))
      Object.assign(next, { [field]: value })
  }
  if (isRecord(next.renderedFrom)) next.renderedFrom = inOnePlace(next.renderedFrom)
  return isRecord(clip.props) || typeof text === 'string' ? { ...next, props } : next
}
