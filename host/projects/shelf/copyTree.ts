import { createWriteStream } from 'node:fs'
import { lstat, mkdir, readdir, readlink, realpath, stat, symlink } from 'node:fs/promises'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { asFolderName } from '@/common/names'
import { codeOf, isEqualOrUnder, openFile, shareBytes, unlessMissing } from '@/host/ground'
import { behindLink, notesFirst } from '../archive/files'

export interface CopyProgress {
  onBytes?(bytes: number): void
  signal?: AbortSignal
}

interface CopyOptions extends CopyProgress {
  /** By its name inside of the folder, with slashes. */
  isWanted(name: string): boolean
  /** What becomes of links to other folders of this computer. */
  links: 'kept' | 'followed' | 'left'
}

export async function copyBytes(from: string, to: string, { onBytes, signal }: CopyProgress) {
  if (await shareBytes(from, to)) return onBytes?.((await stat(from)).size)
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
  async function copyFolder(inside: string, around: readonly string[]) {
    if (inside) await mkdir(join(target, inside))
    for (const entry of notesFirst(await readdir(join(source, inside)))) {
      const name = inside ? `${inside}/${entry}` : entry
      if (!options.isWanted(name)) continue
      await copy(name, around).catch(unlessMissing)
    }
  }

  async function copyLink(inside: string, around: readonly string[]) {
    const [from, to] = [join(source, inside), join(target, inside)]
    const aim = resolve(await realpath(dirname(from)), await readlink(from))
    const isInside = isEqualOrUnder(aim, source)
    if (isInside || options.links === 'kept')
      // The copy still gets its name, so what leads to another part of it must not say where that is.
      return symlink(isInside ? relative(dirname(from), aim) : aim, to).catch(async (error) => {
        // Most sticks take no links.
        if (!(await stat(from)).isFile()) throw error
        await copyBytes(from, to, options)
      })
    const link = options.links === 'followed' ? await behindLink(from, around) : null
    if (link?.info.isDirectory()) await copyFolder(inside, [...around, link.real])
    else if (link?.info.isFile()) await copyBytes(from, to, options)
  }

  async function copy(inside: string, around: readonly string[]) {
    options.signal?.throwIfAborted()
    const [from, to] = [join(source, inside), join(target, inside)]
    const found = await lstat(from)
    if (found.isDirectory()) await copyFolder(inside, around)
    else if (found.isSymbolicLink()) await copyLink(inside, around)
    else if (found.isFile())
      await copyBytes(from, to, options).catch(async (error) => {
        // Most sticks take no name with a colon or a question mark, as the user's films may have one.
        const plain = join(dirname(to), asFolderName(basename(to)))
        if (plain === to || !['EINVAL', 'ENOENT'].includes(codeOf(error) ?? '')) throw error
        await copyBytes(from, plain, options)
      })
  }
  await copyFolder('', [source])
}
