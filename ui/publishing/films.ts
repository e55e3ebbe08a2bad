import { desktop } from '@/host/bridge'
import type { MessageOf } from '@/making/chat/messages'
import { isSameProject, type ProjectPlace } from '@/making/world/projects'
import { madeFilms } from '@/ui/export'
import { isUnderWay, posts } from './posts'

/** A finished film, as the cards of chats have it. */
export type PublishedFilm = Pick<
  MessageOf<'pro_video'>,
  'outputPath' | 'downloadName' | 'projectName' | 'localProject'
>

/** A copied project brings the films of its original along: they were written before it began. */
type Home = ProjectPlace & { name?: string; began?: string }

const lastPart = (path?: string | null) => path?.split(/[\\/]/).findLast(Boolean) ?? ''
/** Renders that nobody named carry their time. */
const WRITTEN_AT = /^\d{4}-\d\d-\d\d_\d\d-\d\d-\d\d_/
export const TITLE_LETTERS = 100
/** What is still being written is none yet. */
const FILMS = /(?<!\.partial)\.(mp4|mov|webm)$/i

/** A title to begin with. */
export function runResultProjectName(film: PublishedFilm): string {
  const { projectName, localProject, downloadName, outputPath } = film
  const file = lastPart(downloadName || outputPath).replace(/\.[a-z0-9]{2,4}$/i, '')
  return (projectName || lastPart(localProject?.path) || file.replace(WRITTEN_AT, ''))
    .replace(/\s*\(\d{1,2}\)\s*$/, '')
    .replaceAll(/[_\s]+/g, ' ')
    .trim()
    .slice(0, TITLE_LETTERS)
}

async function rendersIn(folder: string, began = ''): Promise<string[]> {
  const listing = await globalThis.desktopApi?.fs.listDir(folder).catch(() => null)
  const since = began.replace('T', '_').replaceAll(':', '-')
  const isOwn = (name: string) => name >= since || !WRITTEN_AT.test(name)
  return listing?.success ? listing.entries.filter(isOwn).map((name) => `${folder}/${name}`) : []
}

/** Films of a project that were exported, wherever they went; of all others those since the application started. */
async function exportedFilms(home: ProjectPlace, ofAll: boolean): Promise<string[]> {
  const jobs = (await globalThis.desktopApi?.exportAPI.getQueue().catch(() => null)) ?? []
  const isOwn = (film: ProjectPlace) => isSameProject(film, home)
  const recent = jobs.filter((job) => job.status === 'complete' && (ofAll || isOwn(job)))
  return [...madeFilms().filter(isOwn), ...recent].map(({ outputPath }) => outputPath)
}

/** Finished films that people may mean, the newest first, but before them those on their way. */
async function filmsToPublish({ name, began, ...home }: Home, ofAll: boolean): Promise<PublishedFilm[]> {
  const renders = home.projectPath ? await rendersIn(`${home.projectPath}/Renders`, began) : []
  // Also those that people chose: how far they are is seen here alone, and only here can they be stopped.
  const sent = posts.get().flatMap((post) => (isUnderWay(post) ? post.filePath : []))
  const all = new Set([...sent, ...(await exportedFilms(home, ofAll)), ...renders])
  const paths = [...all].filter((path) => FILMS.test(path))
  const films = await Promise.all(
    paths.map(async (outputPath) => {
      // A newer render may have taken its place.
      const file = await globalThis.desktopApi?.fs.stat(outputPath).catch(() => null)
      if (!file?.success || !file.isFile) return null
      const downloadName = lastPart(outputPath)
      // The render queue's own names say how large a film is, not what it shows.
      const projectName = renders.includes(outputPath) && WRITTEN_AT.test(downloadName) ? name : undefined
      const at = sent.includes(outputPath) ? Infinity : file.mtimeMs
      return { outputPath, downloadName, projectName, at }
    }),
  )
  return films.filter((film) => film !== null).toSorted((a, b) => b.at - a.at)
}

/** Tells them, and again when others are finished meanwhile. */
export function followFilms(home: Home, ofAll: boolean, tell: (films: PublishedFilm[]) => void) {
  const look = async () => tell(await filmsToPublish(home, ofAll))
  void look()
  let finished = 0
  // It also tells of each step of a film that is being made.
  return globalThis.desktopApi?.exportAPI.onQueueChanged((jobs) => {
    const before = finished
    finished = jobs.filter(({ status }) => status === 'complete').length
    if (finished > before) void look()
  })
}

export async function chooseFilms(multiple: boolean): Promise<PublishedFilm[]> {
  const paths = await desktop().dialog.openFile({
    title: multiple ? 'Videos wählen' : 'Video wählen',
    filters: [{ name: 'Videos', extensions: ['mp4', 'mov', 'webm'] }],
    properties: ['openFile', ...(multiple ? ['multiSelections' as const] : [])],
  })
  return paths.map((outputPath) => ({ outputPath, downloadName: lastPart(outputPath) }))
}
