import { withSlashes } from '@/common/media'

/** Projects that are written into although no editor has them open: what is being made for them comes later. */
const works = new Set<{ path: string; gone: AbortController; lost: string }>()

/**
 * Until the work is done, the project can't be moved: its result would find no place. When it is deleted, the work hears
 * so: a new project may have the same name. `lost` tells whoever closes the window on it.
 */
export async function whileAtWork<Result>(
  projectPath: string | null | undefined,
  work: (gone: AbortSignal) => Promise<Result>,
  lost = 'Zerquill arbeitet noch an deinem Projekt: Was nicht fertig ist, geht verloren.',
): Promise<Result> {
  const own = { path: projectPath ?? '', gone: new AbortController(), lost }
  works.add(own)
  try {
    return await work(own.gone.signal)
  } finally {
    works.delete(own)
  }
}

/** What ends unfinished when the window is closed now; empty when nothing does. */
export const lostNow = (): string => [...new Set([...works].map(({ lost }) => lost))].join(' ')

const asFolder = (path: string) => `${withSlashes(path).replace(/\/+$/, '')}/`

export const isAtWorkIn = (folder: string): boolean =>
  [...works].some(({ path }) => asFolder(path).startsWith(asFolder(folder)))

export function endWorkFor(projectPath: string) {
  for (const { path, gone } of works) if (asFolder(path) === asFolder(projectPath)) gone.abort()
}
