import { useEffect, useState } from 'react'
import { useEditor } from '@/ui/editor/state'
import { chooseFilms, followFilms, type PublishedFilm } from './films'

/** What is shown first stays there while somebody writes to it. */
const together = (first: readonly PublishedFilm[], others: readonly PublishedFilm[]) => [
  ...first,
  ...others.filter(({ outputPath }) => first.every((film) => film.outputPath !== outputPath)),
]

/** Finished films of the open project, and those that the user adds; null until they are known. */
export function useFilms(multiple: boolean) {
  const { view, getState } = useEditor()
  const { currentProjectPath: projectPath, projectId, projectManifest } = view.get()
  const began = projectManifest?.created_at
  const [films, setFilms] = useState<readonly PublishedFilm[] | null>(null)
  useEffect(
    () =>
      followFilms({ projectPath, projectId, began, name: getState().projectName }, multiple, (found) =>
        setFilms((known) => together(known ?? [], found)),
      ),
    [projectPath, projectId, began, getState, multiple],
  )
  /** Answers the added ones, which stand first from then on. */
  async function choose(): Promise<readonly PublishedFilm[]> {
    const chosen = await chooseFilms(multiple)
    setFilms((known) => together(chosen, known ?? []))
    return chosen
  }
  return { films, choose, projectPath }
}
