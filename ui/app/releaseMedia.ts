import { filePathOf, withSlashes } from '@/common/media'
import { fromOriginPath } from '@/common/windowAddresses'
import { cleanupVideoElement } from '@/ui/shell/kit'

/** The file that an address on our own origin shows; empty for any other address. */
export function fileBehind(address: string): string {
  if (!URL.canParse(address)) return ''
  const local = fromOriginPath(new URL(address).pathname) ?? address
  if (local.startsWith('local-media://')) return filePathOf(local)
  return local.startsWith('local-file://f/') ? decodeURIComponent(local.slice('local-file://f/'.length)) : ''
}

const plain = (path: string) => withSlashes(path).replace(/\/+$/, '')

export const isInFolder = (file: string, folder: string): boolean =>
  plain(file).startsWith(`${plain(folder)}/`)

/** Lets go of the files of a project that is about to be deleted. */
export function releaseProjectMedia(projectPath: string): void {
  console.log('[App] Releasing media handles for project:', projectPath)
  for (const element of document.querySelectorAll<HTMLMediaElement>('video, audio'))
    if (isInFolder(fileBehind(element.currentSrc || element.src), projectPath)) cleanupVideoElement(element)
}
