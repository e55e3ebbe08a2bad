import { generateId } from '@/common/basics'
import type { ClipMarker, EditorState, Marker, MarkerCategory } from '@/common/project'
import { composeHistoryLabel, formatMinSec } from '../history/names'
import { mapKeeping, updateClipById } from '../ops/find'
import { merging, step } from '../reducer/definition'

function updateMarker(state: EditorState, markerId: string, updates: Partial<Marker>): EditorState {
  const markers = mapKeeping(state.markers, (marker) =>
    marker.id === markerId ? { ...marker, ...updates } : marker,
  )
  return markers === state.markers ? state : { ...state, markers }
}

function removeMarker(state: EditorState, { markerId }: { markerId: string }): EditorState {
  const markers = state.markers.filter((marker) => marker.id !== markerId)
  return markers.length === state.markers.length ? state : { ...state, markers }
}

const changeClipMarkers = (
  state: EditorState,
  clipId: string,
  change: (markers: ClipMarker[]) => ClipMarker[],
) =>
  updateClipById(state, clipId, (clip) => {
    const old = clip.markers ?? []
    const markers = change(old)
    return markers === old ? clip : { ...clip, markers }
  })

export const markerActions = {
  ADD_MARKER: step(
    (state, marker: Omit<Marker, 'id'> & { id?: string }) => ({
      ...state,
      markers: [...state.markers, { ...marker, id: marker.id ?? generateId('marker') }],
    }),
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
  REMOVE_MARKER: step(removeMarker),
  DELETE_MARKER: step(removeMarker, 'Marker löschen'),
  CLEAR_ALL_MARKERS: step((state) => (state.markers.length ? { ...state, markers: [] } : state)),
  ADD_CLIP_MARKER: step((state, { clipId, ...marker }: { clipId: string } & Omit<ClipMarker, 'id'>) =>
    changeClipMarkers(state, clipId, (markers) => [...markers, { ...marker, id: generateId('marker') }]),
  ),
  UPDATE_CLIP_MARKER: step(
    (
      state,
      {
        clipId,
        markerId,
        ...updates
      }: { clipId: string; markerId: string } & Partial<Pick<ClipMarker, 'label' | 'color'>>,
    ) =>
      changeClipMarkers(state, clipId, (markers) =>
        mapKeeping(markers, (marker) => (marker.id === markerId ? { ...marker, ...updates } : marker)),
      ),
  ),
  REMOVE_CLIP_MARKER: step((state, { clipId, markerId }: { clipId: string; markerId: string }) =>
    changeClipMarkers(state, clipId, (markers) =>
      markers.some((marker) => marker.id === markerId)
        ? markers.filter((marker) => marker.id !== markerId)
        : markers,
    ),
  ),
}
