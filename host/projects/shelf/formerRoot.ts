import { resolve } from 'node:path'
import { pathExists } from '@/host/ground'
import { loadConfig, saveConfig } from '@/host/paths'
import { keepElsewhere } from '../disk/elsewhere'
import { manifestPath } from '../disk/layout'
import { getBasePath, isRootBack, setBasePath } from '../disk/root'
import { candidatesIn, isProjectFolder } from './contents'

const formerRoots = (): string[] => {
  const { projectsBefore: paths } = loadConfig()
  return Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : []
}

/** A folder with the user's earlier projects that is there again, after another one was chosen in its place. */
export async function formerRoot(): Promise<string | null> {
  for (const path of formerRoots()) if (await isRootBack(path).catch(() => false)) return path
  return null
}

/** Has all projects in another folder from now on; null stays with today's, and gives up the former ones. */
export async function chooseRoot(wanted: string | null): Promise<string> {
  const now = getBasePath()
  const path = wanted === null ? now : resolve(wanted)
  const isBack = formerRoots().includes(path)
  const before = wanted === null ? [] : formerRoots().filter((root) => root !== path)
  // What was made while the disk was away goes on being listed.
  if (isBack) keepElsewhere(...(await projectsOf(now)))
  else if (path !== now) before.push(now)
  saveConfig({
    ...loadConfig(),
    projectsBefore: before.length > 0 ? before : undefined,
    ...(wanted !== null && { projectsDisk: undefined }),
  })
  return wanted === null ? now : setBasePath(path)
}

async function projectsOf(root: string): Promise<string[]> {
  const paths = await candidatesIn(root).catch(() => [])
  const areOurs = await Promise.all(
    paths.map(async (path) => (await pathExists(manifestPath(path))) || isProjectFolder(path)),
  )
  return paths.filter((_, i) => areOurs[i])
}
