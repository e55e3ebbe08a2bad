import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'
import type { KeyframeMap } from './keyframe'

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

/** A drawn volume or balance is keyed like everything else. */
function withKeyedSound(clip: TimelineClip): TimelineClip {
  if (!isRecord(clip.audio)) return clip
  const { volumeKeyframes, panKeyframes, ...audio } = clip.audio
  const drawn = Object.entries({ volume: volumeKeyframes, pan: panKeyframes }).filter(
    ([name, list]) => Array.isArray(list) && list.length > 0 && !clip.keyframes?.[name]?.length,
  )
  return {
    ...clip,
    audio,
    ...(drawn.length > 0 && {
      keyframes: { ...clip.keyframes, ...(Object.fromEntries(drawn) as KeyframeMap) },
    }),
  }
}

const isInOldPlace = ({ text, props, audio }: TimelineClip & { text?: unknown }): boolean =>
  typeof text === 'string' ||
  (isRecord(props) && NAMES.some((name) => name in props)) ||
  (isRecord(audio) && ('volumeKeyframes' in audio || 'panKeyframes' in audio))

/** A clip from older projects and from others, each fact in its one place. */
export function inOnePlace(clip: TimelineClip): TimelineClip {
  if (!isInOldPlace(clip)) return clip
  const { text, ...next } = withKeyedSound(clip) as TimelineClip & { text?: unknown }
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
  return isRecord(clip.props) || typeof text === 'string' ? { ...next, props } : next
}
