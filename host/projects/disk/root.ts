import { existsSync, mkdirSync } from 'node:fs'
import { symlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { findFreeName } from '@/common/names'
import { ensureFolder, messageOf, pathExists } from '@/host/ground'
import { _resetConfigCache, loadConfig, saveConfig, systemFolder } from '@/host/paths'
import { isMounted, mountPointOf } from './mounts'

/** Found once for this process; a drive that comes and goes must not move the root under open projects. */
let root: string | null = null
/** The disk that the root lies on, as long as that is another one than the system's. */
let disk: string | null | undefined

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
  disk ??= diskInUse(path)
  if (disk && !isMounted(disk))
    throw new Error(`Der Projektordner „${path}“ ist nicht erreichbar. Ist sein Datenträger angeschlossen?`)
  await ensureFolder(path)
  rememberDisk(path, (disk ??= mountPointOf(path)))
  await linkElsewhere(path)
  return path
}

const elsewhere = (): string[] => {
  const { projectsElsewhere: paths } = loadConfig()
  return Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : []
}

/** A project was saved in another place while the root was away. */
export function keepElsewhere(projectPath: string) {
  saveConfig({ ...loadConfig(), projectsElsewhere: [...elsewhere(), projectPath] })
}

/** The root is there again: it gets a link to each of them, and lists them so. */
async function linkElsewhere(path: string) {
  const paths = elsewhere()
  if (paths.length === 0) return
  for (const project of paths) {
    if (dirname(project) === path || !(await pathExists(project))) continue
    const name = await findFreeName(basename(project), (name) => pathExists(join(path, name)))
    await symlink(project, join(path, name), 'junction').catch((error) =>
      console.warn(`[ProjectManager] ${project} is not listed:`, messageOf(error)),
    )
  }
  const { projectsElsewhere: _, ...config } = loadConfig()
  saveConfig(config)
}

interface KnownDisk {
  root: string
  mountPoint: string
}

/** Over restarts too: a start without the disk must not take its place for an empty root. */
function diskInUse(path: string): string | null {
  const known = loadConfig().projectsDisk as Partial<KnownDisk> | undefined
  return known?.root === path && typeof known.mountPoint === 'string' ? known.mountPoint : null
}

function rememberDisk(path: string, mountPoint: string | null) {
  if (mountPoint === diskInUse(path)) return
  const { projectsDisk: _, ...config } = loadConfig()
  saveConfig(mountPoint ? { ...config, projectsDisk: { root: path, mountPoint } } : config)
}

function findRoot(): string {
  const configured = loadConfig().projectsBasePath
  if (typeof configured === 'string' && configured && (existsSync(configured) || diskInUse(configured)))
    return configured

  const usual =
    process.env.ZRQ_PROJECTS_ROOT || join(systemFolder('documents'), 'Dravik Video Editor', 'Projects')
  if (existsSync(usual) || diskInUse(usual)) return usual
  try {
    mkdirSync(usual, { recursive: true })
    console.log('[ProjectManager] Created default projects directory:', usual)
  } catch (error) {
    console.warn('[ProjectManager] Could not create default directory:', messageOf(error))
  }
  return usual
}
