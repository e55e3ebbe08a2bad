import { existsSync, mkdirSync } from 'node:fs'
import { access, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { succeeds } from '@/common/async'
import { codeOf, ensureFolder, isEqualOrUnder, mayFail } from '@/host/ground'
import { _resetConfigCache, loadConfig, saveConfig, systemFolder, usualProjectsFolder } from '@/host/paths'
import { atDisk, diskAt } from '@/platform/disks'
import { linkElsewhere } from './elsewhere'

/** Found once for this process; a drive that comes and goes must not move the root under open projects. */
let root: string | null = null

/** The folder that all projects live in. */
export function getBasePath(): string {
  root ??= findRoot()
  return root
}

export function setBasePath(path: string): string {
  if (!saveConfig({ projectsBasePath: path }))
    throw new Error('Der Ordner konnte nicht gespeichert werden. Ist noch Platz auf dem Datenträger?')
  _resetConfigCache()
  root = null
  return getBasePath()
}

/** Lies in a projects folder on a disk of its own: where that is away, another folder may stand in its place. */
const MARK = '.zq-projects'
const MARK_SAYS = 'In diesem Ordner liegen die Projekte von Zerquill.\n'

async function hasMark(folder: string): Promise<boolean> {
  const mark = join(folder, MARK)
  return atDisk(mark, () => access(mark)).then(
    () => true,
    (error) => {
      if (!codeOf(error)) throw error
      return false
    },
  )
}

/** The root for new and listed projects: made when it is missing, but never in the place of a removed disk. */
export async function openRoot(): Promise<string> {
  const path = getBasePath()
  const isMarked = await hasMark(path)
  if (!isMarked && (await isDiskAway(path)))
    throw new Error(`Der Projektordner „${path}“ ist nicht erreichbar. Ist sein Datenträger angeschlossen?`)
  await ensureFolder(path)
  await rememberDisk(path, isMarked)
  await linkElsewhere(path)
  return path
}

/** Whether a folder is there that held the projects before, and not only the place where its disk was. */
export const isRootBack = async (path: string): Promise<boolean> =>
  (await hasMark(path)) || (await diskAt(path)) !== null

interface KnownDisk {
  root: string
  /** From versions that left no mark. */
  mountPoint?: string
}

/** Over restarts too: a start without the disk must not take its place for an empty root. */
function knownDisk(path: string): KnownDisk | null {
  const known = loadConfig().projectsDisk as KnownDisk | undefined
  return known?.root === path ? known : null
}

async function isDiskAway(path: string): Promise<boolean> {
  const known = knownDisk(path)
  if (!known) return false
  const { mountPoint } = known
  // Copying and clearing up may lose the mark, as a hidden file.
  if (typeof mountPoint !== 'string') return (await diskAt(path)) === null
  // A home folder may have been copied to a computer where it is no disk of its own.
  if (isEqualOrUnder(systemFolder('userData'), mountPoint)) return false
  return (await diskAt(mountPoint)) === null
}

async function rememberDisk(path: string, isMarked: boolean) {
  const isOther = (await diskAt(path)) !== null
  const mark = () => succeeds(writeFile(join(path, MARK), MARK_SAYS))
  const isKept = isOther && (isMarked || (await mark()))
  const known = knownDisk(path)
  if (isKept ? known && !known.mountPoint : !known) return
  saveConfig({ projectsDisk: isKept ? { root: path } : undefined })
}

function findRoot(): string {
  const configured = loadConfig().projectsBasePath
  // A known disk isn't asked: while it doesn't answer, everything would stand still.
  if (typeof configured === 'string' && configured && (knownDisk(configured) || existsSync(configured)))
    return configured

  const usual = usualProjectsFolder()
  if (knownDisk(usual) || existsSync(usual)) return usual
  mayFail('[ProjectManager] Could not create default directory:', () => {
    mkdirSync(usual, { recursive: true })
    console.log('[ProjectManager] Created default projects directory:', usual)
  })
  return usual
}
