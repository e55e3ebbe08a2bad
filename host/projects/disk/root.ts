import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { ensureFolder, messageOf } from '@/host/ground'
import { _resetConfigCache, loadConfig, saveConfig, systemFolder } from '@/host/paths'
import { isMounted, type MountPoint, mountPointOf } from './mounts'

/** Found once for this process; a drive that comes and goes must not move the root under open projects. */
let root: string | null = null
/** Undefined until the root has been used. */
let disk: MountPoint | null | undefined

/** The folder that all projects live in. */
export function getBasePath(): string {
  root ??= findRoot()
  return root
}

export function setBasePath(path: string): string {
  saveConfig({ ...loadConfig(), projectsBasePath: path })
  _resetConfigCache()
  root = null
  disk = undefined
  return getBasePath()
}

/** The root for new and listed projects: made when it is missing, but never in the place of a removed disk. */
export async function openRoot(): Promise<string> {
  const path = getBasePath()
  if (disk && !(await isMounted(disk)))
    throw new Error(`Der Projektordner „${path}“ ist nicht erreichbar. Ist sein Laufwerk angeschlossen?`)
  await ensureFolder(path)
  disk ??= await mountPointOf(path)
  return path
}

function findRoot(): string {
  const configured = loadConfig().projectsBasePath
  if (typeof configured === 'string' && configured && existsSync(configured)) return configured

  const usual =
    process.env.ZRQ_PROJECTS_ROOT || join(systemFolder('documents'), 'Dravik Video Editor', 'Projects')
  if (!existsSync(usual)) {
    try {
      mkdirSync(usual, { recursive: true })
      console.log('[ProjectManager] Created default projects directory:', usual)
    } catch (error) {
      console.warn('[ProjectManager] Could not create default directory:', messageOf(error))
    }
  }
  return usual
}
