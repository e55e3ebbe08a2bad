import { generateId, isNumber } from '@/common/basics'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  playsOn,
  type SourceMarks,
  selectedClipIdsOf,
} from '@/common/project'
import { clipOfMedium } from '@/common/timeline'
import { insertWith, overwriteWith } from '../ops/edits'
import { coverClips, findClip, findTrack, updateTrack, withoutEntry, withPart } from '../ops/find'
import { linkPair, soundsOf } from '../ops/links'
import { lengthOf } from '../ops/many'
import { wouldShowItself } from '../ops/nesting'
import { withFreeSoundTrack } from '../ops/sound'
import {
  clipsOfSourceEdit,
  marksOf,
  NEW_SOUND_TRACK,
  resolveSourceEdit,
  type SourceEditOptions,
} from '../ops/sourceEdit'
import { silent, step } from '../reducer/definition'
import { copySelection, paste } from './copies'
import { selectIds } from './selection'

const changeMarks = (state: EditorState, mediaId: string, change: Partial<SourceMarks>) =>
  withPart(state, 'sourceMarks', { [mediaId]: { ...state.sourceMarks?.[mediaId], ...change } })

interface SetMark {
  mediaId?: string | null
  time?: number | null
  playhead?: number
}

/** A mark that would turn the range around clears the other one. */
const setMark = (edge: 'in' | 'out') =>
  function mark(state: EditorState, payload: SetMark): EditorState {
    const mediaId = payload?.mediaId ?? state.sourceMediaId
    if (!mediaId) return state
    // Before its first picture there is nothing to take.
    const time =
      isNumber(payload.time) && (edge === 'in' || payload.time > 0) ? Math.max(0, payload.time) : null
    const before = state.sourceMarks?.[mediaId]
    if (time === null && before?.[edge] == null) return state
    const marks = { ...before, [edge]: time }
    if (marks.in != null && marks.out != null && marks.out <= marks.in)
      marks[edge === 'in' ? 'out' : 'in'] = null
    if (isNumber(payload.playhead)) marks.playhead = payload.playhead
    return changeMarks(state, mediaId, marks)
  }

type OpenSource = string | null | { mediaId: string | null; playhead?: number }

function openSource(state: EditorState, payload: OpenSource | undefined): EditorState {
  const { mediaId, playhead } =
    payload && typeof payload === 'object' ? payload : { mediaId: payload ?? null, playhead: undefined }
  if (!mediaId) return state.sourceMediaId ? { ...state, sourceMediaId: null } : state
  const item = state.media.find(({ id }) => id === mediaId)
  if (!item) return state
  const opened = { ...state, sourceMediaId: mediaId }
  const ready = item.isSubclip ? changeMarks(opened, mediaId, marksOf(state, item)) : opened
  return isNumber(playhead) ? changeMarks(ready, mediaId, { playhead: Math.max(0, playhead) }) : ready
}

const editFromSource = (place: typeof insertWith) =>
  function edit(state: EditorState, payload: SourceEditOptions | undefined): EditorState {
    const wanted = resolveSourceEdit(state, payload)
    if (!wanted) return state
    const isNew = wanted.targets.audio === NEW_SOUND_TRACK
    const opened = isNew ? withFreeSoundTrack(state, { ...clipOfMedium(wanted.media, 0), ...wanted }) : null
    const resolved = opened ? { ...wanted, targets: { ...wanted.targets, audio: opened.trackId } } : wanted
    const { targets } = resolved
    const { video, audio } = clipsOfSourceEdit(resolved)
    const placed = [
      ...(video ? [{ trackId: targets.video!, clip: video }] : []),
      ...(audio ? [{ trackId: targets.audio!, clip: audio }] : []),
    ]
    const edited = place(opened?.state ?? state, placed)
    return coverClips(
      selectIds(
        {
          ...edited,
          linkedPairs:
            video && audio ? [...edited.linkedPairs, linkPair(video.id, audio.id)] : edited.linkedPairs,
          lastEditedTrackByType: {
            ...state.lastEditedTrackByType,
            ...(targets.video && { video: targets.video }),
            ...(targets.audio && { audio: targets.audio }),
          },
        },
        placed.map(({ clip }) => clip.id),
      ),
    )
  }

interface PancakeEdit {
  sourceCompId: string
  sourceClipId: string
  sourceTrackId?: string
  targetTrackId: string
  targetTime: number
}

/** Takes a clip over from the second timeline, and with it the others that are chosen there. */
const editFromPancake = (place: typeof insertWith) =>
  function edit(state: EditorState, payload: PancakeEdit): EditorState {
    const source = state.compositions.find(({ id }) => id === payload.sourceCompId)
    const found = source && findClip(source.tracks, payload.sourceClipId, payload.sourceTrackId)
    const track = findTrack(state, payload.targetTrackId)
    if (!found || !track || track.isMainAudioTrack) return state
    if (!playsOn(track, found.clip) || wouldShowItself(state, found.clip)) return state
    const chosen = selectedClipIdsOf(state)
    const beside = inTimeOrder(found.track.clips.filter(({ id }) => chosen.includes(id)))
    const row = beside.includes(found.clip) ? beside : [found.clip]
    const isFilm = isMainTrack(track)
    // What was chosen over pictures comes with them.
    const meant = isFilm && row === beside ? chosen : row.map(({ id }) => id)
    // Without the sounds that lie beside it, the copy of a picture would be silent.
    const clipIds = [...new Set(meant.flatMap((id) => [id, ...soundsOf(state, id)]))]
    const start = Math.max(0, payload.targetTime)
    const duration = isFilm ? lengthOf(row) : clipEnd(row.at(-1)!) - row[0]!.start
    // One clip makes the room that all of them fill.
    const room = { ...found.clip, id: generateId('clip'), start, duration }
    const opened = updateTrack(place(state, [{ trackId: track.id, clip: room }]), track.id, (home) =>
      withoutEntry(home, 'clips', room.id),
    )
    const there = { tracks: source.tracks, markers: [], activeCompositionId: source.id }
    const { clipboard, clipboardOrigin } = copySelection({ ...state, ...there, selectedClipIds: clipIds })
    const homes = Object.fromEntries(row.map(({ id }) => [id, track.id]))
    const trackIds = { ...clipboardOrigin!.trackIds, ...homes }
    const origin = { ...clipboardOrigin!, trackIds, mainTrackId: isFilm ? track.id : undefined }
    const pasted = paste({ ...opened, clipboard, clipboardOrigin: origin }, { pasteTime: start })
    return { ...pasted, clipboard: state.clipboard, clipboardOrigin: state.clipboardOrigin }
  }

export const sourceActions = {
  SET_SOURCE_MEDIA: silent(openSource),
  SET_SOURCE_IN: step(setMark('in'), 'In-Punkt der Quelle'),
  SET_SOURCE_OUT: step(setMark('out'), 'Out-Punkt der Quelle'),
  SET_SOURCE_PLAYHEAD: silent((state, { mediaId, time }: { mediaId?: string | null; time: number }) => {
    const id = mediaId ?? state.sourceMediaId
    return id && isNumber(time) ? changeMarks(state, id, { playhead: Math.max(0, time) }) : state
  }),
  INSERT_FROM_SOURCE: step(editFromSource(insertWith), 'Aus der Quelle einfügen'),
  OVERWRITE_FROM_SOURCE: step(editFromSource(overwriteWith), 'Mit der Quelle überschreiben'),
  PANCAKE_INSERT_CLIP: step(editFromPancake(insertWith), 'Clip einfügen'),
  PANCAKE_OVERWRITE_CLIP: step(editFromPancake(overwriteWith), 'Clip überschreiben'),
}
