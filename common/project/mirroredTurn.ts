import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

const otherWay = (value: unknown) => (typeof value === 'number' && value !== 0 ? -value : value)

/** Mirrored clips once turned the other way than their number said; they go on being seen as they were. */
export function turnedAsSeen(clip: TimelineClip): TimelineClip {
  const { props, keyframes } = clip
  const isMirrored = isRecord(props) && Boolean(props.flipH) !== Boolean(props.flipV)
  // In space they always turned as their number says.
  if (!isMirrored || clip.type === '3dModel' || clip.enable3D || props.enable3D) return clip
  const turn = isRecord(keyframes) && Array.isArray(keyframes.rotation) ? keyframes.rotation : null
  return {
    ...clip,
    props: { ...props, ...('rotation' in props && { rotation: otherWay(props.rotation) as number }) },
    ...(turn && {
      keyframes: {
        ...keyframes,
        rotation: turn.map((key) => ({ ...key, value: otherWay(key.value) as number })),
      },
    }),
  }
}
