import { mayFail, messageOf } from '@/common/basics'
import { base64Of, bytesOf, contentTypeOf, isShownByPages, type Picture, pictureOf } from '@/common/media'
import { isDiskFull } from '@/common/reasons'
import { orDiskFull } from '../diskFull'
import { type RunStateFs, referencesDir } from './files'

const LONGEST_NAME = 60

/** Keeps a picture that a run has drawn for itself, such as a sheet or a start frame. */
export async function saveReferenceImage(
  fs: RunStateFs | null,
  projectPath: string | null,
  runId: string,
  name: string,
  { base64, mimeType = 'image/png' }: { base64?: string; mimeType?: string },
): Promise<{ path: string } | null> {
  if (!fs || !projectPath || !base64) return null
  const file = name.replace(/[^\w-]+/g, '_').slice(0, LONGEST_NAME) || 'x'
  const extension = /\/([\w-]+)/.exec(mimeType)?.[1] ?? 'png'
  const folder = referencesDir(projectPath, runId)
  try {
    await fs.mkdir(folder)
    // Pages go on showing what they know of an address, and older cards show the older picture.
    let path = `${folder}/${file}.${extension}`
    for (let number = 2; await fs.exists(path); number++) path = `${folder}/${file}_${number}.${extension}`
    await fs.writeFile(path, bytesOf(base64))
    return { path }
  } catch (error) {
    if (isDiskFull(error)) throw orDiskFull(error)
    console.error('[autovideo] could not save reference picture:', messageOf(error))
    return null
  }
}

/** Short clips and recordings are read this way too. */
export async function loadReferenceImage(
  fs: RunStateFs | null,
  path?: string | null,
): Promise<Picture | null> {
  if (!fs || !path) return null
  return mayFail('[autovideo] could not read reference picture:', async () => {
    if (!(await fs.exists(path))) return null
    const bytes = await fs.readFile(path)
    if (!bytes) return null
    const base64 = await base64Of(new Blob([new Uint8Array(bytes)]))
    const mimeType = isShownByPages(path) ? contentTypeOf(path) : 'image/png'
    return pictureOf(base64, mimeType)
  })
}
