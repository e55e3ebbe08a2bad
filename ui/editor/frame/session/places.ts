import { storedList, storeJson } from '@/common/basics'
import type { EditorState } from '@/common/project'

const KEY = 'video-editor-places'
const MOST_PROJECTS = 100

/** Where the timeline was, and the switches of the view. */
type Place = Partial<EditorState>

/** By the projects' identifiers, the last one that was left at the end. */
const places = (): [string, Place][] => storedList(KEY)

/** Where a project was left on this computer: looking around in it changes none of its files. */
export const placeIn = (projectId: string | undefined): Place | undefined =>
  places().find(([id]) => id === projectId)?.[1]

export function keepPlaceIn(projectId: string, place: Place) {
  const others = places().filter(([id]) => id !== projectId)
  if (!storeJson(KEY, [...others, [projectId, place]].slice(-MOST_PROJECTS)))
    console.warn('[EditorLayout] The place in the project is not kept')
}
