import { useEffect, useState } from 'react'
import { useEditor } from '@/ui/editor/state'
import { chooseFilms, followFilms, type PublishedFilm } from './films'

/** Finished films of the open project, and those that the user adds; null until they are known. */
export function useFilms(multiple: boolean) {
  const { view, getState } = useEditor()
  const { currentProjectPath: projectPath, projectId } = view.get()
  const [films, setFilms] = useState<readonly PublishedFilm[] | null>(null)
  useEffect(
    () =>
      followFilms({ projectPath, projectId, name: getState().projectName }, multiple, (found) =>
        setFilms((known) => (known?.length ? known : found)),
      ),
    [projectPath, projectId, getState, multiple],
  )
  /** Answers the added ones, which stand first from then on. */
  async function choose(): Promise<readonly PublishedFilm[]> {
    const chosen = await chooseFilms(multiple)
    const isChosen = ({ outputPath }: PublishedFilm) => chosen.some((film) => film.outputPath === outputPath)
    setFilms((known) => [...chosen, ...(known ?? []).filter((film) => !isChosen(film))])
    return chosen
  }
  return { films, choose }
}
