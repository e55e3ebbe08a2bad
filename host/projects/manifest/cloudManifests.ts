import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { systemFolder } from '@/host/paths'

/** Removes what the cloud sync knows of a deleted project, which would bring it back at the next start. */
export function deleteLocalManifest(projectId: string): void {
  const folder = join(systemFolder('userData'), 'cloud-manifests')
  mkdirSync(folder, { recursive: true })
  if (!/[/\\]/.test(projectId)) rmSync(join(folder, `${projectId}.json`), { force: true })
}
