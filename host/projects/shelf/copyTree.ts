import { constants, createWriteStream } from 'node:fs'
import { copyFile, lstat, mkdir, readdir, readlink, rm, stat, symlink } from 'node:fs/promises'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { asFolderName } from '@/common/names'
import { codeOf, isEqualOrUnder, largestFileIn, openFile } from '@/host/ground'

export interface CopyProgress {
  onBytes?(bytes: number): void
  signal?: AbortSignal
}

interface CopyOptions extends CopyProgress {
  /** By its name inside of the folder, with slashes. */
  isWanted(name: string): boolean
  /** Whether links to other folders of this computer are of use there. */
  withLinks: boolean
}

/** Where the file system can, both share their bytes until one changes. */
export async function copyBytes(from: string, to: string, { onBytes, signal }: CopyProgress) {
  const { size } = await stat(from)
  // Copying would go on for minutes, up to the last byte that a stick takes.
  if (size > (await largestFileIn(dirname(to))))
    throw Object.assign(new Error(`EFBIG: file too large, copyfile '${from}'`), { code: 'EFBIG' })
  const isShared = await copyFile(from, to, constants.COPYFILE_FICLONE_FORCE).then(
    () => true,
    () => false,
  )
  if (isShared) return onBytes?.(size)
  await rm(to, { force: true })
  const meter = new Transform({
    transform(chunk: Buffer, _, done) {
      onBytes?.(chunk.length)
      done(null, chunk)
    },
  })
  const reading = (await openFile(from)).createReadStream({ highWaterMark: 1024 * 1024 })
  await pipeline(reading, meter, createWriteStream(to, { flags: 'wx' }), { signal })
}

/** Copies what a folder holds. What is removed meanwhile, and what is neither file nor folder, ends no copy. */
export async function copyTree(source: string, target: string, options: CopyOptions): Promise<void> {
  const copy = async (inside: string) => {
    options.signal?.throwIfAborted()
    const [from, to] = [join(source, inside), join(target, inside)]
    const found = await lstat(from)
    if (found.isDirectory()) {
      if (inside) await mkdir(to)
      for (const entry of await readdir(from)) {
        const name = inside ? `${inside}/${entry}` : entry
        if (!options.isWanted(name)) continue
        await copy(name).catch((error) => {
          if (codeOf(error) !== 'ENOENT') throw error
        })
      }
    } else if (found.isSymbolicLink()) {
      const aim = resolve(dirname(from), await readlink(from))
      const isInside = isEqualOrUnder(aim, source)
      if (!isInside && !options.withLinks) return
      // The copy still gets its name, so what leads to another part of it must not say where that is.
      await symlink(isInside ? relative(dirname(from), aim) : aim, to).catch(async (error) => {
        // Most sticks take no links.
        if (!(await stat(from)).isFile()) throw error
        await copyBytes(from, to, options)
      })
    } else if (found.isFile())
      await copyBytes(from, to, options).catch(async (error) => {
        // Most sticks take no name with a colon or a question mark, as the user's films may have one.
        const plain = join(dirname(to), asFolderName(basename(to)))
        if (plain === to || !['EINVAL', 'ENOENT'].includes(codeOf(error) ?? '')) throw error
        await copyBytes(from, plain, options)
      })
  }
  await copy('')
}

/** What copying a folder takes, as far as that can be told before. */
export async function sizeOfTree(folder: string, isWanted: (name: string) => boolean): Promise<number> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const sizes = entries.map(async (entry) => {
    const path = join(entry.parentPath, entry.name)
    if (!entry.isFile() || !isWanted(relative(folder, path).replaceAll('\\', '/'))) return 0
    return (await lstat(path).catch(() => null))?.size ?? 0
  })
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
}
