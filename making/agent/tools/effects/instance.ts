import type { OpenProject } from '@/common/editing'
import { clipNamed, listed, refuse } from '../input'

/** An effect on a clip, by both ids. */
export function instanceNamed(project: OpenProject, clipId: string, instanceId: string) {
  const { clip } = clipNamed(project.state(), clipId)
  const all = clip.effectInstances ?? []
  const instance = all.find((candidate) => candidate.instanceId === instanceId)
  if (instance) return { clip, instance }
  const known = listed(all.map((candidate) => `${candidate.instanceId} (${candidate.effectId})`))
  return refuse(
    `clip ${clipId} has no effect instance ${instanceId} — ${known ? `it has ${known}` : 'it has no effects'}`,
  )
}
