/*
 * Makes pictures for ready projects without a thumbnail out of a frame source, their rendered
 * film, and keeps them in the page's storage. Projects go in pairs, and after each pair that gave
 * a picture the whole stored set goes to the callback. An abort ends the work before the next
 * pair.
 */
import { storedJson, storeJson } from '@/common/basics'
import { type DuzProject, getProject } from '@/making/editing-backend'
import { createVideoThumbnailFromUrl } from '@/ui/pictures'

const KEY = 'zq_duz_posters_v1'
const KEPT = 40
const AT_ONCE = 2

type Posters = Readonly<Record<string, string>>

const readPosters = () => storedJson<Posters>(KEY) ?? {}

export const firstPosters = readPosters()
/** Once for each project while the page lives. */
const tried = new Set(Object.keys(firstPosters))

async function posterOf({ id }: DuzProject, signal: AbortSignal): Promise<[string, string] | null> {
  const { output_url: film } = await getProject(id, { signal })
  const picture = film ? await createVideoThumbnailFromUrl(film) : null
  return picture ? [String(id), picture] : null
}

/** Takes pictures from the films of projects that have none; answers those known now, after every few. */
export async function makePosters(
  projects: readonly DuzProject[],
  signal: AbortSignal,
  onMade: (posters: Posters) => void,
): Promise<void> {
  const due = projects.filter(
    ({ id, status, thumbnail_url }) => status === 'ready' && !thumbnail_url && !tried.has(String(id)),
  )
  for (let at = 0; at < due.length && !signal.aborted; at += AT_ONCE) {
    const few = due.slice(at, at + AT_ONCE)
    // Marked before the first wait, so that an overlapping call doesn't take up the same project.
    for (const { id } of few) tried.add(String(id))
    const made = await Promise.all(few.map((project) => posterOf(project, signal).catch(() => null)))
    const fresh = made.filter((poster) => poster !== null)
    if (fresh.length === 0) continue
    // Read anew, so that what was stored during the wait is kept. The cut takes from the front: 40
    // stored and 2 new ones leave the last 40 of 42.
    const posters = Object.fromEntries([...Object.entries(readPosters()), ...fresh].slice(-KEPT))
    storeJson(KEY, posters)
    onMade(posters)
  }
}
