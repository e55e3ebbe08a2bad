import type { OpenProject } from '@/common/editing'
import { clipNamed, listed, refuse } from '../input'

/** An effect on a clip, by both ids; the only one of its kind also by that. */
export function instanceNamed(project: OpenProject, clipId: string, instanceId: string) {
  const { clip } = clipNamed(project.state(), clipId)
  const all = clip.effectInstances ?? []
  const same = all.filter(({ effectId }) => effectId === instanceId)
  const instance =
    all.find((candidate) => candidate.instanceId === instanceId) ?? (same.length === 1 ? same[0] : undefined)
  if (instance) return { clip, instance }
  const known = listed(all.map((candidate) => `${candidate.instanceId} (${candidate.effectId})`))
  return refuse(
    `clip ${clipId} has no effect instance ${instanceId} — ${known ? `it has ${known}` : 'it has no effects'}`,
  )
}
