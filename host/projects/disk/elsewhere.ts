import { lstat, readdir, readlink, realpath, symlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { createSerialQueue, messageOf, pathExists } from '@/host/ground'
import { allowChosen, loadConfig, saveConfig } from '@/host/paths'
import { soonAtDisk } from '@/platform/disks'
import { freeNameIn } from './freeName'
import { TRASH } from './layout'

/** Projects that were saved in a place of the user's choice, with or without a link in the root by now. */
type List = 'projectsElsewhere' | 'projectsLinked' | 'trashesElsewhere'

const listOf = (name: List): string[] => {
  const { [name]: paths } = loadConfig()
  return Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : []
}

const keep = (name: List, paths: readonly string[]) =>
  saveConfig({ [name]: paths.length > 0 ? [...new Set(paths)] : undefined })

/** These projects lie in another place, and are to be opened and listed all the same. */
export function keepElsewhere(...projects: string[]) {
  allowChosen(projects)
  keep('projectsElsewhere', [...listOf('projectsElsewhere'), ...projects])
}

/** What was deleted there comes back from there, also after another folder was chosen for the projects. */
export const keepTrash = (folder: string) =>
  keep('trashesElsewhere', [...listOf('trashesElsewhere'), join(folder, TRASH)])
export const trashesElsewhere = () => listOf('trashesElsewhere')

/** A link of ours leads there: what is deleted in the list goes from there, too. */
export const noteLinked = (...projects: string[]) =>
  keep('projectsLinked', [...listOf('projectsLinked'), ...projects])

/** Most external disks take no links: there, projects of other places are listed where they lie. */
let unlinked: readonly string[] = []
export const unlinkedProjects = () => unlinked

const listings = createSerialQueue()

/** The root is there: it gets a link to each of them, and lists them so. Two at once would link one project twice. */
export const linkElsewhere = (root: string) => listings.enqueue(() => link(root))

async function link(root: string) {
  const leadsTo = (path: string) => soonAtDisk(path, () => realpath(path))
  const paths = listOf('projectsElsewhere')
  const found = await Promise.all(paths.map(leadsTo))
  if (!found.some(Boolean)) {
    unlinked = []
    return
  }
  const linked: string[] = []
  const failed: string[] = []
  const entries = await readdir(root)
  const listed = await Promise.all(entries.map((name) => leadsTo(join(root, name))))
  const done = new Set<string>()
  for (const [i, path] of paths.entries()) {
    const real = found[i]
    if (!real) continue
    try {
      if (!listed.includes(real) && !linked.includes(real)) {
        await symlink(real, join(root, await freeNameIn(root, basename(path))), 'junction')
        linked.push(real)
      }
      done.add(path)
    } catch (error) {
      console.warn(`[ProjectManager] ${path} gets no link:`, messageOf(error))
      failed.push(real)
    }
  }
  unlinked = failed
  // Read anew: another one may have been saved meanwhile.
  keep(
    'projectsElsewhere',
    listOf('projectsElsewhere').filter((path) => !done.has(path)),
  )
  noteLinked(...linked)
}

const ourLink = async (path: string): Promise<string | null> => {
  const target = await readlink(path).catch(() => null)
  return target && listOf('projectsLinked').includes(target) ? target : null
}

/** What links of ours in a folder lead to, also on disks that are away. */
export async function linkedFrom(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  const targets = await Promise.all(names.map((name) => ourLink(join(folder, name))))
  return targets.filter((target) => target !== null)
}

/** Where a project lies if we made the link to it or to its Project Folder; the user's own links lead to null. */
export async function savedBehind(path: string): Promise<string | null> {
  const isLink = (await lstat(path)).isSymbolicLink()
  const folder = isLink ? null : await ourLink(dirname(path))
  const target = isLink ? await ourLink(path) : folder && join(folder, basename(path))
  if (!target) return null
  if (await pathExists(target)) return target
  throw new Error(
    `„${basename(target)}“ liegt auf einem Datenträger, der gerade fehlt. Schließe ihn an, und lösche es dann.`,
  )
}

export const forgetLinked = (gone: readonly string[]) => {
  if (gone.length > 0)
    keep(
      'projectsLinked',
      listOf('projectsLinked').filter((path) => !gone.includes(path)),
    )
}
