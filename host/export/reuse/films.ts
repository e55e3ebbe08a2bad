import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { readJsonFile, withFileAlone, writeJsonFile } from '@/host/ground'
import { systemFolder } from '@/host/paths'

/** A finished film, with what each of its seconds was made of. */
interface KnownFilm {
  path: string
  size: number
  mtimeMs: number
  /** Films of one key can be joined. */
  key: string
  prints: string[]
  totalFrames: number
}

const MOST_FILMS = 12
const listFile = () => join(systemFolder('userData'), 'finished-films.json')

const isFilm = (entry: KnownFilm | null) =>
  typeof entry?.path === 'string' && typeof entry.key === 'string' && Array.isArray(entry.prints)

async function knownFilms(): Promise<KnownFilm[]> {
  const list = await readJsonFile<KnownFilm[]>(listFile()).catch(() => null)
  return Array.isArray(list) ? list.filter(isFilm) : []
}

/** Of the films that still lie where they were written, the one that has most seconds in common. */
export async function mostAlike(key: string, prints: readonly string[]): Promise<KnownFilm | null> {
  let best: KnownFilm | null = null
  let most = 0
  for (const film of await knownFilms()) {
    if (film.key !== key) continue
    const alike = prints.filter((print, second) => print === film.prints[second]).length
    if (alike <= most) continue
    const now = await stat(film.path).catch(() => null)
    if (now?.size !== film.size || now.mtimeMs !== film.mtimeMs) continue
    best = film
    most = alike
  }
  return best
}

export async function rememberFilm(film: Omit<KnownFilm, 'size' | 'mtimeMs'>) {
  const { size, mtimeMs } = await stat(film.path)
  await withFileAlone(listFile(), async () => {
    const others = (await knownFilms()).filter(({ path }) => path !== film.path)
    await writeJsonFile(listFile(), [{ ...film, size, mtimeMs }, ...others].slice(0, MOST_FILMS))
  })
}
