import type { MessageOf } from '@/making/chat/messages'

/** A finished film, as the cards of chats have it. */
export type PublishedFilm = Pick<
  MessageOf<'pro_video'>,
  'outputPath' | 'downloadName' | 'projectName' | 'localProject'
>

const lastPart = (path?: string | null) => path?.split(/[\\/]/).findLast(Boolean) ?? ''
/** Renders that nobody named carry their time. */
const WRITTEN_AT = /^\d{4}-\d\d-\d\d_\d\d-\d\d-\d\d_/
const TITLE_LETTERS = 100

/** A title to begin with. */
export function runResultProjectName(film: PublishedFilm): string {
  const { projectName, localProject, downloadName, outputPath } = film
  const file = lastPart(downloadName || outputPath).replace(/\.[a-z0-9]{2,4}$/i, '')
  return (projectName || lastPart(localProject?.path) || file.replace(WRITTEN_AT, ''))
    .replace(/\s*\(\d+\)\s*$/, '')
    .replaceAll(/[_\s]+/g, ' ')
    .trim()
    .slice(0, TITLE_LETTERS)
}

/** The films that a project was rendered to, the newest first. */
export async function rendersOf(projectPath: string): Promise<PublishedFilm[]> {
  const folder = `${projectPath}/Renders`
  const listing = await globalThis.desktopApi?.fs.listDir(folder).catch(() => null)
  if (!listing?.success) return []
  const names = listing.entries.filter((name) => /\.(mp4|mov|webm)$/i.test(name))
  const films = await Promise.all(
    names.map(async (name) => {
      const outputPath = `${folder}/${name}`
      const file = await globalThis.desktopApi?.fs.stat(outputPath).catch(() => null)
      return file?.success && file.isFile ? { outputPath, downloadName: name, at: file.mtimeMs } : null
    }),
  )
  return films.filter((film) => film !== null).toSorted((a, b) => b.at - a.at)
}
