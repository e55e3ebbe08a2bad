import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

/** Pictures once kept one look, that of the format they were made in; now each format has its own. */
export function looksOfFormats(clip: TimelineClip): TimelineClip {
  const { home, made, part } = (clip.props?.narrowed ?? {}) as Record<string, unknown>
  // Titles kept theirs in another way.
  if (!isRecord(home) || !home.height || !isRecord(made) || !isRecord(made.props)) return clip
  const { props, keyframes = {} } = made as unknown as { props: Record<string, unknown>; keyframes?: object }
  const look = { frame: home, props: { ...props, ...(isRecord(part) && part) }, keyframes }
  return { ...clip, props: { ...clip.props, narrowed: { looks: [look] } } }
}
