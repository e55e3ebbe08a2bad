import { basename, dirname, resolve } from 'node:path'
import { pathExists } from '@/host/ground'
import { keepElsewhere, linkedProjects } from '../disk/elsewhere'
import { isListed } from './contents'

/** A stick may have another name each time: what was listed from there is so again, once somebody opens it. */
export async function followDisk(project: string) {
  const path = resolve(project)
  if (await isListed(dirname(path))) return
  const before = linkedProjects().filter((known) => basename(known) === basename(path))
  const areThere = await Promise.all(before.map(pathExists))
  if (areThere.includes(false) && !before.includes(path)) keepElsewhere(path)
}
