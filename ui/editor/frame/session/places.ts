import { storedList, storeJson } from '@/common/basics'

const KEY = 'video-editor-places'
const MOST_PROJECTS = 100

interface Place {
  playheadPosition: number
  scrollPosition: number
  /** Pixels per second: the scroll position counts in them. */
  zoom: number
}

/** By the projects' identifiers, the last one that was left at the end. */
const places = (): [string, Place][] => storedList(KEY)

/** Where a project was left on this computer: looking around in it changes none of its files. */
export const placeIn = (projectId: string | undefined): Partial<Place> | undefined =>
  places().find(([id]) => id === projectId)?.[1]

export function keepPlaceIn(projectId: string, place: Place) {
  const others = places().filter(([id]) => id !== projectId)
  if (!storeJson(KEY, [...others, [projectId, place]].slice(-MOST_PROJECTS)))
    console.warn('[EditorLayout] The place in the project is not kept')
}
