import { attempt, withComma } from '@/common/basics'
import {
  actionWith,
  allClips,
  type EditorAction,
  freeWithSounds,
  isBoundToPicture,
  resolveSourceEdit,
  soundsOf,
  syncedReducer,
  withLinkedSounds,
} from '@/common/editing'
import {
  canCutAt,
  clipEnd,
  clipIdsFrom,
  clipsById,
  type EditorState,
  type FoundClip,
  findClip,
  inSight,
  isMainTrack,
  selectedClipIdsOf,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { copiedInFormat, freeFirst } from '@/ui/editor/kit'
import { withKey } from '@/ui/settings'
import type { CommandArgs, CommandDefinition, Plan } from '../context'
import { pancakeInsertSource, planDeleteClips, planDeleteSelection } from '../plans'
import {
  chosenAt,
  commandTime,
  frameRate,
  frameTime,
  hasSelection,
  listedTracks,
  openTracks,
  ROUNDING,
  rippleTrimTarget,
  seekAction,
  sourceTimeOf,
  splitTargetClips,
} from '../targeting'
import { command, inCategory } from './inCategory'

/** Text that is selected on the page is what people mean to copy then. */
const hasPageText = (): boolean => attempt(() => Boolean(globalThis.getSelection?.()?.toString()), false)

const canDelete = (state: EditorState) =>
  state.toolMode !== 'pen' &&
  !state.bezierMaskEditingActive &&
  (state.selectedKeyframe || state.selectedGap || hasSelection(state))

const takesRange = () =>
  `Dazu braucht es einen Bereich mit Clips: Setze ${withKey('In-Punkt', 'playback.setInPoint')} und ${withKey('Out-Punkt', 'playback.setOutPoint')}.`

const takesPlayheadInClip = () => 'Wähle einen Clip aus und setze die Abspielposition hinein.'

/** On a cut, where the arrow keys put the playhead, there is nothing to take away. */
const takesPlayheadBetweenEdges = () =>
  'Setze die Abspielposition in den Clip, der geschnitten werden soll: Hier ist schon ein Schnitt oder kein Clip.'

/** Takes away what the clip at the playhead plays before or behind it, and closes the gap. */
const planRippleTrim =
  (half: 'head' | 'tail') =>
  (state: EditorState, args: CommandArgs): Plan => {
    const time = frameTime(state, args)
    const clip = rippleTrimTarget(state, time, half)?.clip
    if (!clip) return null
    const payload = { clipId: clip.id, time }
    return half === 'head'
      ? [{ type: 'TRIM_AWAY_BEFORE', payload }, seekAction(clip.start)]
      : { type: 'TRIM_AWAY_BEHIND', payload }
  }

/** Where the film closes up or makes room, what was chosen beside it from a time on and would stay comes along. */
function inStep(state: EditorState, edits: EditorAction[], film: TimelineClip, from: number): EditorAction[] {
  const isOfFilm = ({ payload }: EditorAction) => (payload as { clipId?: string })?.clipId === film.id
  const [others, own] = [edits.filter((edit) => !isOfFilm(edit)), edits.filter(isOfFilm)]
  const before = others.reduce(syncedReducer, state)
  const { tracks } = own.reduce(syncedReducer, before)
  const [chosen, was] = [new Set(selectedClipIdsOf(state)), clipsById(before.tracks)]
  for (const id of [film.id, ...soundsOf(state, film.id)]) chosen.delete(id)
  const by = (findClip(tracks, film.id)?.clip ?? film).duration - film.duration
  const moves = allClips(tracks).flatMap(({ id, start }) =>
    start > from - ROUNDING && chosen.has(id) && was.get(id)?.start === start
      ? { clipId: id, newStart: start + by }
      : [],
  )
  return [...others, ...own, ...(by && moves.length ? [actionWith('MOVE_ALONG', { moves })] : [])]
}

function planExtend(state: EditorState, args: CommandArgs): Plan {
  const time = frameTime(state, args)
  const awayFrom = ({ clip }: FoundClip) => Math.max(clip.start - time, time - clipEnd(clip))
  const chosen = chosenAt(state, () => true)
  // Of several clips in a row, the nearest one reaches for the playhead.
  const isNearest = (one: FoundClip) =>
    chosen.every((other) => other.track !== one.track || awayFrom(one) <= awayFrom(other))
  const reaching = chosen.filter(isNearest)
  const isFromStart = ({ clip }: FoundClip) => time - clip.start < clipEnd(clip) - time
  const edits = reaching.map((one): EditorAction => {
    const direction = isFromStart(one) ? 'left' : 'right'
    return { type: 'EXTEND_EDIT', payload: { clipId: one.clip.id, direction } }
  })
  if (Math.abs(state.playheadPosition - time) > ROUNDING)
    edits.unshift({ type: 'SET_PLAYHEAD_POSITION', payload: time })
  const film = reaching.find(({ track }) => isMainTrack(track))
  if (!film) return edits
  const { clip } = film
  const from = isFromStart(film) ? Math.max(time, clip.start) : clipEnd(clip)
  // The film closes up: the picture at the playhead comes to the clip's old start.
  const closes = isFromStart(film) && canCutAt(clip, time, state.fps)
  return [...inStep(state, edits, clip, from), closes && seekAction(clip.start)]
}

function takesMaterial(state: EditorState, args: CommandArgs): string | null {
  const time = frameTime(state, args)
  const clip = findClip(state.tracks, state.selectedClipId)?.clip
  if (!clip) return 'Wähle den Clip aus, der bis zur Abspielposition reichen soll.'
  const isThere = [clip.start, clipEnd(clip)].some((at) => Math.abs(at - time) < ROUNDING)
  return isThere
    ? null
    : 'Der ausgewählte Clip reicht nicht bis zur Abspielposition: Ihm fehlt dort Material oder Platz.'
}

/** Keeps the part of the selected clips on one side of the playhead. */
const planTrimTo =
  (kept: 'start' | 'end') =>
  (state: EditorState, args: CommandArgs): Plan => {
    const time = frameTime(state, args)
    const chosen = chosenAt(state, (clip) => canCutAt(clip, time, state.fps))
    // Where the gap closes, the picture that was chosen comes to the clip's old start.
    const film = chosen.find(({ track }) => isMainTrack(track))
    const closing = film ?? (state.rippleMode && chosen.find(({ clip }) => !isBoundToPicture(state, clip)))
    const trims = chosen.map(({ clip, track }): EditorAction => {
      const ids = { clipId: clip.id, trackId: track.id }
      return kept === 'start'
        ? { type: 'TRIM_CLIP', payload: { ...ids, newDuration: time - clip.start } }
        : { type: 'TRIM_CLIP_LEFT', payload: { ...ids, newStart: time, newDuration: clipEnd(clip) - time } }
    })
    const edits = film ? inStep(state, trims, film.clip, kept === 'end' ? time : clipEnd(film.clip)) : trims
    return [...edits, kept === 'end' && closing && seekAction(closing.clip.start)]
  }

function planSelectAt(state: EditorState, args: CommandArgs): Plan {
  const time = commandTime(state, args)
  const found = inSight(listedTracks(openTracks(state)), state.shyMode).flatMap((track) =>
    inSight(track.clips, state.shyMode)
      .filter((clip) => clip.start - ROUNDING <= time && time < clipEnd(clip) - ROUNDING)
      .map((clip) => ({ id: clip.id, trackId: track.id })),
  )
  const { video, audio } = state.trackTargets
  const patched = found.filter(({ trackId }) => trackId === video || trackId === audio)
  const ids = (patched.length ? patched : found).map(({ id }) => id)
  return ids.length ? { type: 'SELECT_CLIPS', payload: withLinkedSounds(state, ids) } : null
}

function planTrimMode(state: EditorState, args: CommandArgs): EditorAction | null {
  if (state.trimMode?.active) return { type: 'EXIT_TRIM_MODE' }
  const time = commandTime(state, args)
  // Where several end at once, as subtitles do at a cut, the chosen clip is meant, then the film.
  const rank = (track: TimelineTrack) =>
    track.clips.some(({ id }) => id === state.selectedClipId) ? 2 : Number(isMainTrack(track))
  const edges = listedTracks(state.tracks)
    .filter((track) => isMainTrack(track) || !track.locked)
    .toSorted((a, b) => rank(b) - rank(a))
    .flatMap(({ id: trackId, clips }) =>
      clips.flatMap((clip) => [
        { at: clipEnd(clip), payload: { clipId: clip.id, edge: 'end' as const, trackId } },
        { at: clip.start, payload: { clipId: clip.id, edge: 'start' as const, trackId } },
      ]),
    )
  const [nearest] = edges.toSorted((a, b) => Math.abs(a.at - time) - Math.abs(b.at - time))
  return nearest ? { type: 'ENTER_TRIM_MODE', payload: nearest.payload } : null
}

const canPlace = (state: EditorState) =>
  state.sourceMediaId
    ? resolveSourceEdit(state, { targetTime: state.playheadPosition, sourceTime: sourceTimeOf(state) })
    : pancakeInsertSource(state)

const takesSource = ({ sourceMediaId }: EditorState) =>
  sourceMediaId
    ? 'Von der Quelle kommt hier nichts an: Geh in ihr weiter nach vorn, oder entsperre die Spur, in die sie soll.'
    : 'Öffne zuerst ein Medium in der Quelle, mit einem Doppelklick darauf.'

const leavesRange = (state: EditorState, args: CommandArgs) => {
  const placed = state.sourceMediaId && resolveSourceEdit(state, { sourceTime: sourceTimeOf(state, args) })
  return (
    placed &&
    placed.missing > 1 / frameRate(state) &&
    `„${placed.media.name}“ ist kürzer als der Bereich von In bis Out: Es fehlen ${withComma(placed.missing, 1)} s.`
  )
}

/** From the source monitor while it shows something, else from the second timeline. */
const planPlace =
  (edit: 'INSERT' | 'OVERWRITE') =>
  (state: EditorState, args: CommandArgs): Plan => {
    const targetTime = frameTime(state, args)
    if (state.sourceMediaId) {
      const payload = { targetTime, sourceTime: sourceTimeOf(state, args) }
      const placed = resolveSourceEdit(state, payload)
      return placed ? [{ type: `${edit}_FROM_SOURCE` as const, payload }, seekAction(clipEnd(placed))] : null
    }
    const source = pancakeInsertSource(state)
    return source ? { type: `PANCAKE_${edit}_CLIP` as const, payload: { ...source, targetTime } } : null
  }

const EDITING = inCategory('Bearbeiten', [
  command('edit.undo', 'Ctrl+Z', 'Rückgängig', { run: ({ ui }) => ui?.undo?.() }),
  command('edit.redo', 'Ctrl+Shift+Z', 'Wiederherstellen', {
    furtherKeys: ['Ctrl+Y'],
    run: ({ ui }) => ui?.redo?.(),
  }),
  command('edit.cut', 'Ctrl+X', 'Ausschneiden', {
    enabled: (state) => hasSelection(state) && !hasPageText(),
    // What is locked stays, and so is not pasted once more.
    plan: (state) => [
      { type: 'SELECT_CLIPS', payload: [...freeWithSounds(state, new Set(selectedClipIdsOf(state)))] },
      { type: 'COPY_CLIPS' },
      ...planDeleteClips(state, false),
    ],
  }),
  command('edit.copy', 'Ctrl+C', 'Kopieren', {
    enabled: (state) => hasSelection(state) && !hasPageText(),
    plan: (state) => [
      !state.selectedClipIds.length && { type: 'SELECT_CLIPS', payload: selectedClipIdsOf(state) },
      { type: 'COPY_CLIPS' },
    ],
  }),
  command('edit.paste', 'Ctrl+V', 'Einfügen', {
    enabled: (state) => state.clipboard?.length,
    plan: (state, args) => [
      ...copiedInFormat(state),
      { type: 'PASTE_CLIPS', payload: { pasteTime: frameTime(state, args) } },
    ],
    takes: ({ clipboard }) =>
      clipboard?.length ? 'Eine Komposition kann sich nicht selbst enthalten.' : null,
  }),
  command('edit.delete', 'Delete', 'Löschen (Lücke bleibt)', {
    furtherKeys: ['Backspace'],
    enabled: canDelete,
    plan: (state) => planDeleteSelection(state, false),
  }),
  command('edit.selectAll', 'Ctrl+A', 'Alles auswählen', {
    plan(state) {
      const ids = freeFirst(state, clipIdsFrom({ ...state, tracks: listedTracks(state.tracks) }))
      return ids.length ? { type: 'SELECT_CLIPS', payload: withLinkedSounds(state, ids) } : null
    },
  }),
  command('edit.deselectAll', 'Ctrl+Shift+A', 'Auswahl aufheben', {
    plan: () => ({ type: 'SELECT_CLIPS', payload: [] }),
  }),
])

const CUTTING = inCategory('Timeline', [
  command('timeline.split', 'Ctrl+K', 'Schnitt hinzufügen (Zielspur / Auswahl)', {
    furtherKeys: ['Ctrl+B'],
    emits: ['SPLIT_CLIP'],
    plan(state, args) {
      const splitTime = frameTime(state, args)
      return splitTargetClips(state, splitTime).map(({ clip }) =>
        actionWith('SPLIT_CLIP', { clipId: clip.id, splitTime }),
      )
    },
    takes: takesPlayheadBetweenEdges,
  }),
  command('timeline.splitAll', 'Ctrl+Shift+K', 'Schnitt auf allen Spuren', {
    furtherKeys: ['Ctrl+Shift+B'],
    emits: ['SPLIT_ALL_AT_TIME'],
    plan: (state, args) => ({ type: 'SPLIT_ALL_AT_TIME', payload: { time: frameTime(state, args) } }),
    takes: takesPlayheadBetweenEdges,
  }),
  command('timeline.trimEnd', '[', 'Ende des Clips an Abspielposition', {
    emits: ['TRIM_CLIP', 'MOVE_ALONG'],
    step: 'Trim Right',
    enabled: hasSelection,
    plan: planTrimTo('start'),
    takes: takesPlayheadInClip,
  }),
  command('timeline.trimStart', ']', 'Anfang des Clips an Abspielposition', {
    emits: ['TRIM_CLIP_LEFT', 'MOVE_ALONG', 'REQUEST_SEEK'],
    step: 'Trim Left',
    enabled: hasSelection,
    plan: planTrimTo('end'),
    takes: takesPlayheadInClip,
  }),
  command('timeline.rippleDelete', 'Shift+Delete', 'Ripple-Löschen', {
    furtherKeys: ['Shift+Backspace'],
    enabled: canDelete,
    plan: (state) => planDeleteSelection(state, true),
  }),
  command('timeline.rippleTrimPrev', 'Q', 'Vorherigen Schnitt bis Abspielposition trimmen (Ripple)', {
    emits: ['TRIM_AWAY_BEFORE', 'REQUEST_SEEK'],
    step: 'Ripple-Trim links',
    plan: planRippleTrim('head'),
    takes: takesPlayheadBetweenEdges,
  }),
  command('timeline.rippleTrimNext', 'W', 'Nächsten Schnitt bis Abspielposition trimmen (Ripple)', {
    emits: ['TRIM_AWAY_BEHIND'],
    plan: planRippleTrim('tail'),
    takes: takesPlayheadBetweenEdges,
  }),
  command('timeline.extendEdit', 'E', 'Schnitt bis Abspielposition erweitern', {
    enabled: (state) => state.selectedClipId,
    step: 'Schnitt erweitern',
    plan: planExtend,
    takes: takesMaterial,
  }),
  command('timeline.selectAtPlayhead', 'D', 'Clip an Abspielposition auswählen', {
    plan: planSelectAt,
    takes: (state, args) => (planSelectAt(state, args) ? null : 'Hier lässt sich kein Clip auswählen.'),
  }),
  command('timeline.lift', ';', 'Herausnehmen (Lücke bleibt)', {
    emits: ['LIFT_RANGE'],
    plan: () => ({ type: 'LIFT_RANGE' }),
    takes: takesRange,
  }),
  command('timeline.extract', "'", 'Extrahieren (Lücke schließen)', {
    emits: ['EXTRACT_RANGE'],
    plan: () => ({ type: 'EXTRACT_RANGE' }),
    takes: takesRange,
  }),
  command('timeline.insert', ',', 'Einfügen (Quelle / Pancake)', {
    enabled: canPlace,
    plan: planPlace('INSERT'),
    takes: takesSource,
    leaves: leavesRange,
  }),
  command('timeline.overwrite', '.', 'Überschreiben (Quelle / Pancake)', {
    enabled: canPlace,
    plan: planPlace('OVERWRITE'),
    takes: takesSource,
    leaves: leavesRange,
  }),
  command('timeline.trimMode', 'Shift+T', 'Trimmodus (nächster Schnittpunkt)', { plan: planTrimMode }),
])

export const editCommands: CommandDefinition[] = [...EDITING, ...CUTTING]
