import { contentTypeOf, drawingUrl, toLocalMediaUrl } from '@/common/media'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'

/** A file on this computer: the host reads it while it sends it, so that it may be of any size. */
export interface FileOnDisk {
  path: string
  name: string
  type: string
  size: number
}

/** What can be sent to a service: a file that only the page has, or one on the disk. */
export type Sendable = File | FileOnDisk

export const isOnDisk = (file: Blob | FileOnDisk): file is FileOnDisk => 'path' in file

export async function fileOnDisk(path: string, name = path.split(/[\\/]/).at(-1)!): Promise<FileOnDisk> {
  const { size } = orThrow(await desktop().fs.stat(path))
  return { path, name, type: contentTypeOf(path), size }
}

/** The bytes of a file between two places; of one on the disk no others come into the page. */
export async function bytesBetween(file: Blob | FileOnDisk, from: number, to: number): Promise<Blob> {
  if (!isOnDisk(file)) return file.slice(from, to)
  if (from >= to) return new Blob()
  const headers = { Range: `bytes=${from}-${to - 1}` }
  const answer = await fetch(toLocalMediaUrl(file.path)!, { headers })
  if (!answer.ok) throw new Error(`„${file.name}“ konnte nicht gelesen werden.`)
  return answer.blob()
}

/** All of a file that is small enough for the page. */
export async function inPage(file: Sendable): Promise<File> {
  if (!isOnDisk(file)) return file
  return new File([await bytesBetween(file, 0, file.size)], file.name, { type: file.type })
}

/** Lends a file that only the page has as one on the disk. */
export async function withFileOnDisk<Result>(
  file: Sendable,
  use: (file: FileOnDisk) => Promise<Result>,
): Promise<Result> {
  if (isOnDisk(file)) return use(file)
  const { fs, system } = desktop()
  const path = `${await system.getPath('temp')}/zq-lent-${crypto.randomUUID()}${/\.\w{2,4}$/.exec(file.name)?.[0] ?? ''}`
  orThrow(await fs.writeFile(path, await file.arrayBuffer()))
  const { name, type, size } = file
  return use({ path, name, type, size }).finally(() => fs.deleteTemp(path).catch(() => {}))
}

/** A picture as pixels. The host draws drawings: one can keep a page busy for as long as it likes. */
export const asPixels = async (picture: Blob, side = 2048): Promise<Blob> =>
  /svg/i.test(picture.type)
    ? withFileOnDisk(new File([picture], 'drawing.svg'), async ({ path }) => {
        const answer = await fetch(drawingUrl(path, side))
        if (!answer.ok) throw new Error('Die Zeichnung lässt sich nicht zeigen.')
        return answer.blob()
      })
    : picture
