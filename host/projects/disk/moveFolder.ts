import { lstat, realpath, rename, symlink, unlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { codeOf } from '@/host/ground'
import { allowChosen, validatePath } from '@/host/paths'
import { noteLinked } from './elsewhere'
import { freeNameIn } from './freeName'

const isLink = async (path: string) => (await lstat(path)).isSymbolicLink()

/** A project leaves a Project Folder on another disk: it stays on that disk, beside the folder, with a link to it. */
async function moveBeside(from: string, to: string) {
  const real = await realpath(await validatePath(from))
  const parent = dirname(dirname(real))
  const beside = join(parent, await freeNameIn(parent, basename(real)))
  await symlink(beside, to, 'junction')
  await rename(real, beside).catch(async (error) => {
    await unlink(to)
    throw error
  })
  noteLinked(beside)
  allowChosen([beside])
}

export async function moveFolder(from: string, to: string): Promise<void> {
  // From its new place, a relative link might lead elsewhere.
  const target = (await isLink(from)) && (await realpath(from).catch(() => null))
  if (target) {
    await symlink(target, to, 'junction')
    return unlink(from)
  }
  await rename(from, to).catch(async (error) => {
    if (codeOf(error) !== 'EXDEV' || !(await isLink(dirname(from)))) throw error
    await moveBeside(from, to)
  })
}
