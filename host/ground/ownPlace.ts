import { lstat, realpath, stat } from 'node:fs/promises'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { isEqualOrUnder } from './paths'

/**
 * Whether a file or folder really lies in a project. Folders of one can be links: the user's own to another disk, or a
 * stranger's to whatever the user has. What lies behind them is never cleared away or replaced.
 */
export async function isOwnPlace(target: string, projectPath: string): Promise<boolean> {
  if (!isEqualOrUnder(target, projectPath) || isEqualOrUnder(projectPath, target)) return false
  const [folder, project] = await Promise.all(
    [dirname(target), projectPath].map((path) => realpath(path)),
  ).catch(() => ['', ''])
  return isEqualOrUnder(folder!, project!)
}

/** Where the program writes by itself. What else stands in a project, such as its films, the user has named. */
const OWN_FOLDERS = new Set(['assets', 'timeline', 'cache', '.cache', 'metadata', 'logs', 'analysis'])

const isOwnName = (path: string, project: string) => {
  const [first = '', ...deeper] = relative(project, path).split(sep)
  return deeper.length === 0 || OWN_FOLDERS.has(first)
}

/** Other programs have files of the first name too. */
const SIGNS_OF_PROJECT = ['project.json', 'timeline']

async function projectsAround(path: string): Promise<string[]> {
  const found: string[] = []
  for (let at = dirname(path); dirname(at) !== at; at = dirname(at)) {
    const signs = SIGNS_OF_PROJECT.map((name) => stat(join(at, name)))
    if ((await Promise.allSettled(signs)).every(({ status }) => status === 'fulfilled')) found.push(at)
  }
  return found
}

/**
 * The file that a new one takes the place of: the one behind a link, but in a project the link itself. Fails where a
 * folder of a project leads outside and holds something of that name already.
 */
export async function fileToReplace(target: string): Promise<string> {
  const path = resolve(target)
  const found = await lstat(path).catch(() => null)
  if (!found) return target
  const folder = await realpath(dirname(path))
  if (folder === dirname(path) && !found.isSymbolicLink()) return target
  const projects = (await projectsAround(path)).filter((project) => isOwnName(path, project))
  for (const project of projects)
    if (!(await isOwnPlace(path, project)))
      throw new Error(`„${path}“ liegt hinter einer Verknüpfung und wird nicht ersetzt.`)
  return projects.length ? target : realpath(path).catch(() => target)
}
