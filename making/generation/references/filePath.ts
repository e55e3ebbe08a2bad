import { shortHash } from '@/common/hash'

/** The same file always gets the same name, so that attaching it again leaves no second copy. */
export function referenceTempName({ name, size, lastModified }: Partial<File>): string {
  const fileName = name || 'reference'
  const hash = shortHash(`${fileName}:${size ?? 0}:${lastModified || 0}`)
  const extension = /\.[a-z0-9]{2,5}$/i.exec(fileName)?.[0] ?? ''
  return `auto-reference-${hash}${extension}`
}

/** A path on disk for a file that was attached; one without gets a copy among the temporary files. */
export async function referenceFilePath(file: File): Promise<string> {
  const own = (file as File & { path?: string }).path || globalThis.zerquillWindow?.pathOf(file)
  if (own) return own
  const api = globalThis.desktopApi
  if (!api?.fs || !api.system)
    throw new Error('Die Referenz hat keinen Dateipfad und kann nur in der Desktop-App gespeichert werden.')
  const folder = await api.system.getPath('temp')
  const path = `${folder}/${referenceTempName(file)}`.replaceAll('\\', '/')
  const answer = await api.fs.writeFile(path, new Uint8Array(await file.arrayBuffer()))
  if (!answer.success) throw new Error(`Die Referenz konnte nicht gespeichert werden: ${answer.error}`)
  return path
}
