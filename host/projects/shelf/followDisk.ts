import { dirname, resolve } from 'node:path'
import { keepElsewhere } from '../disk/elsewhere'
import { isListed } from './contents'

/** What somebody opens from another disk is listed from then on; a stick may have another name each time. */
export async function followDisk(project: string) {
  const path = resolve(project)
  if (!(await isListed(dirname(path)))) keepElsewhere(path)
}
