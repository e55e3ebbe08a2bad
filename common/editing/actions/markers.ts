/*
 * Adds, changes and removes markers, both those of the whole timeline and those that belong to one
 * clip. Both kinds go through the same list helpers, given either the state or the clip as the
 * owner of a `markers` list.
 */
import { generateId } from '@/common/basics'
import type { ClipMarker, EditorState, Marker, MarkerCategory } from '@/common/project'
import { composeHistoryLabel, formatMinSec } from '../history/names'
import { changeEntry, withEntry, withoutEntry } from '../ops/find'
import { merging, step } from '../reducer/definition'
import { clipStep, type OfClip } from './clipField'

/**
 * Merges the given fields over the marker, so those left out keep their values.
 */
const updateMarker = (state: EditorState, markerId: string, updates: Partial<Marker>) =>
  changeEntry(state, 'markers', markerId, (marker) => ({ ...marker, ...updates }))

/**
 * Shared by two action names, which therefore act alike.
 */
const removeMarker = (state: EditorState, { markerId }: { markerId: string }) =>
  withoutEntry(state, 'markers', markerId)

/**
 * A timeline marker may bring its own id, while a clip marker gets a new one whatever it brings.
 * Clip actions take clipId out first, or it would be stored on the marker. Setting a category also
 * sets isChapter, which keeps the two in step.
 */
export const markerActions = {
  ADD_MARKER: step(
    (state, marker: Omit<Marker, 'id'> & { id?: string }) =>
      withEntry(state, 'markers', { ...marker, id: marker.id ?? generateId('marker') }),
    ({ time }) => composeHistoryLabel('Marker', { value: `bei ${formatMinSec(time)}` }),
  ),
  UPDATE_MARKER: merging(
    (state, { markerId, updates }: { markerId: string; updates: Partial<Marker> }) =>
      updateMarker(state, markerId, updates),
    'Marker',
  ),
  SET_MARKER_CATEGORY: step((state, { markerId, category }: { markerId: string; category: MarkerCategory }) =>
    updateMarker(state, markerId, { category, isChapter: category === 'chapter' }),
  ),
  REMOVE_MARKER: step(removeMarker, 'Marker löschen'),
  DELETE_MARKER: step(removeMarker, 'Marker löschen'),
  CLEAR_ALL_MARKERS: step((state) => (state.markers.length ? { ...state, markers: [] } : state)),
  ADD_CLIP_MARKER: clipStep((clip, { clipId: _, ...marker }: OfClip & Omit<ClipMarker, 'id'>) =>
    withEntry(clip, 'markers', { ...marker, id: generateId('marker') }),
  ),
  UPDATE_CLIP_MARKER: clipStep(
    (clip, { clipId: _, markerId, ...updates }: OfClip & { markerId: string } & Partial<ClipMarker>) =>
      changeEntry(clip, 'markers', markerId, (marker) => ({ ...marker, ...updates })),
  ),
  REMOVE_CLIP_MARKER: clipStep((clip, { markerId }: { markerId: string }) =>
    withoutEntry(clip, 'markers', markerId),
  ),
}
