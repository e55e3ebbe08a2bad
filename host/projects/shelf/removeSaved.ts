import { forgetLinked, savedBehind } from '../disk/elsewhere'
import { removeTree } from '../disk/removeTree'
import { projectsWithin } from './contents'

/** What is deleted for good with a project or Project Folder: projects that were saved elsewhere lie behind links. */
export async function placesBehind(path: string): Promise<string[]> {
  const places = await Promise.all((await projectsWithin(path)).map(savedBehind))
  return places.filter((place) => place !== null)
}

export async function removeSaved(places: readonly string[]) {
  for (const place of places) await removeTree(place, 5, 300)
  forgetLinked(places)
}
