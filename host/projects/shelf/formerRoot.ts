import { resolve } from 'node:path'
import { pathExists } from '@/host/ground'
import { loadConfig, saveConfig } from '@/host/paths'
import { keepElsewhere, keepTrash, linkedFrom } from '../disk/elsewhere'
import { manifestPath } from '../disk/layout'
import { getBasePath, isRootBack, setBasePath } from '../disk/root'
import { candidatesIn, isProjectFolder } from './contents'

const formerRoots = (): string[] => {
  const { projectsBefore: paths } = loadConfig()
  return Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : []
}

async function rootsThatAreBack(): Promise<string[]> {
  const roots = formerRoots()
  const areBack = await Promise.all(roots.map((path) => isRootBack(path).catch(() => false)))
  return roots.filter((_, i) => areBack[i])
}

/** A folder with the user's earlier projects that is there again, after another one was chosen in its place. */
export const formerRoot = async (): Promise<string | null> => (await rootsThatAreBack())[0] ?? null

/** Has all projects in another folder from now on; null stays with today's. */
export async function chooseRoot(wanted: string | null): Promise<string> {
  const now = getBasePath()
  const path = wanted === null ? now : resolve(wanted)
  const isBack = formerRoots().includes(path)
  const left = wanted === null ? await rootsThatAreBack() : isBack ? [now] : []
  // Whichever folder is chosen, the projects of the other one go on being listed.
  for (const root of left) {
    keepElsewhere(...(await projectsOf(root)), ...(await linkedFrom(root)))
    keepTrash(root)
  }
  const before = formerRoots().filter((root) => root !== path && !left.includes(root))
  if (path !== now && !isBack) before.push(now)
  saveConfig({
    projectsBefore: before.length > 0 ? before : undefined,
    ...(wanted !== null && { projectsDisk: undefined }),
  })
  return wanted === null ? now : setBasePath(path)
}

async function projectsOf(root: string): Promise<string[]> {
  const paths = (await pathExists(root)) ? await candidatesIn(root) : []
  const areOurs = await Promise.all(
    paths.map(async (path) => (await pathExists(manifestPath(path))) || isProjectFolder(path)),
  )
  return paths.filter((_, i) => areOurs[i])
}
