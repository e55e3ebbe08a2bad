import type { LinkedPair, TimelineClip } from '@/common/project'

/** Without the sounds whose picture moves too: they follow it by themselves. */
export function withoutFollowers(
  clips: readonly TimelineClip[],
  pairs: readonly LinkedPair[],
): TimelineClip[] {
  const ids = new Set(clips.map((clip) => clip.id))
  const followers = new Set(pairs.filter((pair) => ids.has(pair.videoClipId)).map((pair) => pair.audioClipId))
  return clips.filter((clip) => !followers.has(clip.id))
}
