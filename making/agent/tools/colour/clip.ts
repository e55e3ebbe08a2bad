/*
 * Looks up a clip by id in the current project state and turns down types that cannot be coloured,
 * naming those that can.
 */
import type { OpenProject } from '@/common/editing'
import { COLORABLE_CLIP_TYPES } from '@/common/panels'
import { clipNamed, listed, refuse } from '../input'

export function findColorClip(project: OpenProject, clipId: string) {
  const { clip } = clipNamed(project.state(), clipId)
  if (!COLORABLE_CLIP_TYPES.has(clip.type))
    refuse(`clip ${clipId} is a ${clip.type} clip — colour applies to ${listed(COLORABLE_CLIP_TYPES)}`)
  return clip
}
