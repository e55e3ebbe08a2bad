import type { TimelineClip } from '@/common/project'

/** Lets a clip be cut out by what took the place of the clips that did so before. */
export function renameMattes(
  clip: TimelineClip,
  namesOf: (clipId: string) => readonly string[] | undefined,
): TimelineClip {
  const { trackMatteSource: source } = clip
  const old = typeof source === 'string' ? [source] : Array.isArray(source) ? source : []
  if (!old.some(namesOf)) return clip
  const now = [...new Set(old.flatMap((id) => namesOf(id) ?? [id]))]
  return { ...clip, trackMatteSource: now.length > 1 ? now : now[0] }
}
