import { storedList, storeJson } from '@/common/basics'
import type { ExportQueueJob } from '@/common/export'

const KEY = 'zq.export.films'
const MOST_KEPT = 200

type MadeFilm = Pick<ExportQueueJob, 'projectPath' | 'projectId' | 'outputPath'>

/** Finished films, wherever they went, also those of earlier days. */
export const madeFilms = () => storedList<MadeFilm>(KEY)

export function rememberFilm({ projectPath, projectId, outputPath }: MadeFilm) {
  const others = madeFilms().filter((film) => film.outputPath !== outputPath)
  storeJson(KEY, [...others, { projectPath, projectId, outputPath }].slice(-MOST_KEPT))
}
