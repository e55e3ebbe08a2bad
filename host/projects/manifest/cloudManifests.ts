import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { systemFolder } from '@/host/paths'

let folder: string | undefined

/** Removes what the cloud sync knows of a deleted project, which would bring it back at the next start. */
export function deleteLocalManifest(projectId: string): void {
  if (!folder) {
    const path = join(systemFolder('userData'), 'cloud-manifests')
    mkdirSync(path, { recursive: true })
    folder = path
  }
  if (/[/\\]/.test(projectId)) return
  const path = join(folder, `${projectId}.json`)
  if (existsSync(path)) rmSync(path)
}
