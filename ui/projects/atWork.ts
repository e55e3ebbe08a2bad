import { withSlashes } from '@/common/media'

/** Projects that are written into although no editor has them open: what is being made for them comes later. */
const places: string[] = []

/** Until the work is done, the project can't be moved: its result would find no place. */
export async function whileAtWork<Result>(projectPath: string, work: () => Promise<Result>): Promise<Result> {
  places.push(projectPath)
  try {
    return await work()
  } finally {
    places.splice(places.indexOf(projectPath), 1)
  }
}

const asFolder = (path: string) => `${withSlashes(path).replace(/\/+$/, '')}/`

export const isAtWorkIn = (folder: string): boolean =>
  places.some((path) => asFolder(path).startsWith(asFolder(folder)))
