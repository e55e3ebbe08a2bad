import { cutClip, type EditorAction, isHeld, resolveSourceEdit } from '@/common/editing'
import { canCutAt, clipEnd, clipIdsFrom, type EditorState, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { withKey } from '@/ui/settings'
import type { CommandArgs, CommandDefinition, Plan } from '../context'
import { pancakeInsertSource, planDeleteClips, planDeleteSelection } from '../plans'
import {
  commandTime,
  findClipAndTrack,
  frameTime,
  hasSelection,
  ROUNDING,
  rippleTrimTarget,
  seekAction,
  sourceTimeOf,
  splitTargetClips,
} from '../targeting'

/** Text that is selected on the page is what people mean to copy then. */
function hasPageText(): boolean {
  try {
    return Boolean(globalThis.getSelection?.()?.toString())
  } catch {
    return false
  }
}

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

const planCopy = (state: EditorState): EditorAction[] => [
  ...(state.selectedClipIds.length || !state.selectedClipId
    ? []
    : [{ type: 'SELECT_CLIPS' as const, payload: [state.selectedClipId] }]),
  { type: 'COPY_CLIPS' },
]

/** Nearer to its edge a clip is not cut. */
const ROUNDING_OF_CUTS = 0.001

/** Gives what is left of a trimmed clip the transition of the edge that went. */
function keptTransition({ id, ...clip }: TimelineClip, half: 'head' | 'tail'): EditorAction[] {
  if (half === 'tail')
    return clip.transitionOut
      ? [{ type: 'ADD_TRANSITION', payload: { clipAId: `${id}_a`, transition: clip.transitionOut } }]
      : []
  const clipId = `${id}_b`
  const { transitionIn, transition } = clip
  return [
    ...(transitionIn
      ? [{ type: 'ADD_TRANSITION' as const, payload: { clipBId: clipId, transition: transitionIn } }]
      : []),
    ...(transition ? [{ type: 'ADD_TRANSITION_TO_CLIP' as const, payload: { clipId, transition } }] : []),
  ]
}

/** Gives it the fade of its sound that belonged to that edge, too; one that was cut before goes on by itself. */
function keptFade(clip: TimelineClip, half: 'head' | 'tail', time: number): EditorAction[] {
  const [fade, cut] =
    half === 'head' ? (['fadeIn', 'fadeInCut'] as const) : (['fadeOut', 'fadeOutCut'] as const)
  if (!clip.audio?.[fade] || clip.audio[cut]) return []
  const { id, audio } = cutClip(clip, time)[half === 'head' ? 1 : 0]
  const payload = { clipId: id, audio: { ...audio, [fade]: clip.audio[fade], [cut]: 0 } }
  return [{ type: 'UPDATE_CLIP_AUDIO', payload }]
}

/** Lets its picture come or leave at that edge as before; a way that was cut before goes on by itself. */
function keptWay(clip: TimelineClip, half: 'head' | 'tail', time: number): EditorAction[] {
  const side = half === 'head' ? 'in' : 'out'
  const { combo, [side]: way } = clip.animation ?? {}
  if (!combo && (!way || (way.delayMs ?? 0) < 0)) return []
  const { id, animation } = cutClip(clip, time)[half === 'head' ? 1 : 0]
  const kept = combo ? { in: null, out: null, combo } : { [side]: way }
  return [{ type: 'UPDATE_CLIP_ANIMATION', payload: { clipId: id, animation: { ...animation, ...kept } } }]
}

/** Fades it into its neighbour again, as before. */
function keptCrossfade(
  { id, crossfadeIn, crossfadeOut }: TimelineClip,
  half: 'head' | 'tail',
): EditorAction[] {
  const fade = half === 'head' ? crossfadeIn : crossfadeOut
  if (!fade) return []
  const { linkedClipId, ...how } = fade
  const [clipId1, clipId2] = half === 'head' ? [linkedClipId, `${id}_b`] : [`${id}_a`, linkedClipId]
  return [{ type: 'ADD_AUDIO_CROSSFADE', payload: { clipId1, clipId2, ...how } }]
}

/** Cuts the clip at the playhead and closes the gap that one half leaves. */
const planRippleTrim =
  (half: 'head' | 'tail') =>
  (state: EditorState, args: CommandArgs): Plan => {
    const time = frameTime(state, args)
    const clip = rippleTrimTarget(state, time, half)?.clip
    if (!clip) return null
    const suffix = half === 'head' ? '_a' : '_b'
    const trimmed = [clip]
    /** What goes of the sounds, which are cut with their picture. */
    const sounds = state.linkedPairs.flatMap(({ videoClipId, audioClipId }) => {
      const found = videoClipId === clip.id ? findClipAndTrack(state, audioClipId) : undefined
      if (!found || isHeld(found.track, found.clip)) return []
      if (found.clip.start + ROUNDING_OF_CUTS < time && time < clipEnd(found.clip) - ROUNDING_OF_CUTS) {
        trimmed.push(found.clip)
        return [audioClipId + suffix]
      }
      const isBefore = clipEnd(found.clip) <= time + ROUNDING_OF_CUTS
      return isBefore === (half === 'head') ? [audioClipId] : []
    })
    return [
      { type: 'SPLIT_CLIP', payload: { clipId: clip.id, splitTime: time } },
      ...sounds.map(
        (clipId): EditorAction => ({ type: 'DELETE_CLIP', payload: { clipId, forceRipple: false } }),
      ),
      { type: 'DELETE_CLIP', payload: { clipId: clip.id + suffix, forceRipple: true } },
      ...keptTransition(clip, half),
      ...keptWay(clip, half, time),
      ...trimmed.flatMap((one) => [...keptFade(one, half, time), ...keptCrossfade(one, half)]),
      half === 'head' && seekAction(clip.start),
    ]
  }

function planExtend(state: EditorState, args: CommandArgs): Plan {
  const clip = findClipAndTrack(state, state.selectedClipId)?.clip
  if (!clip) return null
  const time = frameTime(state, args)
  const direction = time - clip.start < clipEnd(clip) - time ? 'left' : 'right'
  return [
    Math.abs(state.playheadPosition - time) > ROUNDING && { type: 'SET_PLAYHEAD_POSITION', payload: time },
    { type: 'EXTEND_EDIT', payload: { clipId: clip.id, direction } },
  ]
}

function takesMaterial(state: EditorState): string | null {
  const clip = findClipAndTrack(state, state.selectedClipId)?.clip
  if (!clip) return 'Wähle den Clip aus, der bis zur Abspielposition reichen soll.'
  const isThere = [clip.start, clipEnd(clip)].some((at) => Math.abs(at - state.playheadPosition) < ROUNDING)
  return isThere
    ? null
    : 'Der ausgewählte Clip reicht nicht bis zur Abspielposition: Ihm fehlt dort Material oder Platz.'
}

/** Keeps the part of the selected clip on one side of the playhead. */
const planTrimTo =
  (kept: 'start' | 'end') =>
  (state: EditorState, args: CommandArgs): Plan => {
    const time = frameTime(state, args)
    const found = findClipAndTrack(state, state.selectedClipId)
    if (!found || found.track.locked || !canCutAt(found.clip, time)) return null
    const { clip, track } = found
    const ids = { clipId: clip.id, trackId: track.id }
    if (kept === 'start') return { type: 'TRIM_CLIP', payload: { ...ids, newDuration: time - clip.start } }
    const newInPoint = clipTimeToSourceTime(clip, time - clip.start)
    return {
      type: 'TRIM_CLIP_LEFT',
      payload: { ...ids, newStart: time, newDuration: clipEnd(clip) - time, newInPoint },
    }
  }

function planSelectAt(state: EditorState, args: CommandArgs): Plan {
  const time = commandTime(state, args)
  const found = state.tracks
    .filter((track) => !track.locked)
    .flatMap((track) =>
      track.clips
        .filter((clip) => clip.start - ROUNDING <= time && time < clipEnd(clip) - ROUNDING)
        .map((clip) => ({ id: clip.id, trackId: track.id })),
    )
  const { video, audio } = state.trackTargets
  const patched = found.filter(({ trackId }) => trackId === video || trackId === audio)
  const ids = (patched.length ? patched : found).map(({ id }) => id)
  return ids.length ? { type: 'SELECT_CLIPS', payload: ids } : null
}

function planTrimMode(state: EditorState, args: CommandArgs): EditorAction | null {
  if (state.trimMode?.active) return { type: 'EXIT_TRIM_MODE' }
  const time = commandTime(state, args)
  let best = Number.POSITIVE_INFINITY
  let nearest: EditorAction | null = null
  for (const track of state.tracks)
    for (const clip of track.clips)
      for (const [edge, at] of [
        ['end', clipEnd(clip)],
        ['start', clip.start],
      ] as const) {
        if (Math.abs(at - time) >= best) continue
        best = Math.abs(at - time)
        nearest = { type: 'ENTER_TRIM_MODE', payload: { clipId: clip.id, edge, trackId: track.id } }
      }
  return nearest
}

const canPlace = (state: EditorState) =>
  state.sourceMediaId
    ? resolveSourceEdit(state, { targetTime: state.playheadPosition, sourceTime: sourceTimeOf(state) })
    : pancakeInsertSource(state)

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

export const editCommands: CommandDefinition[] = [
  {
    id: 'edit.undo',
    keys: 'Ctrl+Z',
    label: 'Rückgängig',
    category: 'Bearbeiten',
    run: ({ ui }) => ui?.undo?.(),
  },
  {
    id: 'edit.redo',
    keys: 'Ctrl+Shift+Z',
    furtherKeys: ['Ctrl+Y'],
    label: 'Wiederherstellen',
    category: 'Bearbeiten',
    run: ({ ui }) => ui?.redo?.(),
  },
  {
    id: 'edit.cut',
    keys: 'Ctrl+X',
    label: 'Ausschneiden',
    category: 'Bearbeiten',
    enabled: (state) => hasSelection(state) && !hasPageText(),
    plan: (state) => [...planCopy(state), ...planDeleteClips(state, false)],
  },
  {
    id: 'edit.copy',
    keys: 'Ctrl+C',
    label: 'Kopieren',
    category: 'Bearbeiten',
    enabled: (state) => hasSelection(state) && !hasPageText(),
    plan: planCopy,
  },
  {
    id: 'edit.paste',
    keys: 'Ctrl+V',
    label: 'Einfügen',
    category: 'Bearbeiten',
    enabled: (state) => state.clipboard?.length,
    plan: (state, args) => ({ type: 'PASTE_CLIPS', payload: { pasteTime: frameTime(state, args) } }),
  },
  {
    id: 'edit.delete',
    keys: 'Delete',
    furtherKeys: ['Backspace'],
    label: 'Löschen (Lücke bleibt)',
    category: 'Bearbeiten',
    enabled: canDelete,
    plan: (state) => planDeleteSelection(state, false),
  },
  {
    id: 'edit.selectAll',
    keys: 'Ctrl+A',
    label: 'Alles auswählen',
    category: 'Bearbeiten',
    plan(state) {
      const ids = clipIdsFrom(state.tracks, state.selectedClipId)
      return ids.length ? { type: 'SELECT_CLIPS', payload: ids } : null
    },
  },
  {
    id: 'edit.deselectAll',
    keys: 'Ctrl+Shift+A',
    label: 'Auswahl aufheben',
    category: 'Bearbeiten',
    plan: () => ({ type: 'SELECT_CLIPS', payload: [] }),
  },
  {
    id: 'timeline.split',
    keys: 'Ctrl+K',
    furtherKeys: ['Ctrl+B'],
    label: 'Schnitt hinzufügen (Zielspur / Auswahl)',
    category: 'Timeline',
    agentSafe: true,
    emits: ['SPLIT_CLIP'],
    plan(state, args) {
      const splitTime = frameTime(state, args)
      return splitTargetClips(state, splitTime).map(({ clip }) => ({
        type: 'SPLIT_CLIP',
        payload: { clipId: clip.id, splitTime },
      }))
    },
    takes: takesPlayheadBetweenEdges,
  },
  {
    id: 'timeline.splitAll',
    keys: 'Ctrl+Shift+K',
    furtherKeys: ['Ctrl+Shift+B'],
    label: 'Schnitt auf allen Spuren',
    category: 'Timeline',
    agentSafe: true,
    emits: ['SPLIT_ALL_AT_TIME'],
    plan: (state, args) => ({ type: 'SPLIT_ALL_AT_TIME', payload: { time: frameTime(state, args) } }),
  },
  {
    id: 'timeline.trimEnd',
    keys: '[',
    label: 'Ende des Clips an Abspielposition',
    category: 'Timeline',
    agentSafe: true,
    emits: ['TRIM_CLIP'],
    enabled: hasSelection,
    plan: planTrimTo('start'),
    takes: takesPlayheadInClip,
  },
  {
    id: 'timeline.trimStart',
    keys: ']',
    label: 'Anfang des Clips an Abspielposition',
    category: 'Timeline',
    agentSafe: true,
    emits: ['TRIM_CLIP_LEFT'],
    enabled: hasSelection,
    plan: planTrimTo('end'),
    takes: takesPlayheadInClip,
  },
  {
    id: 'timeline.rippleDelete',
    keys: 'Shift+Delete',
    furtherKeys: ['Shift+Backspace'],
    label: 'Ripple-Löschen',
    category: 'Timeline',
    enabled: canDelete,
    plan: (state) => planDeleteSelection(state, true),
  },
  {
    id: 'timeline.rippleTrimPrev',
    keys: 'Q',
    label: 'Vorherigen Schnitt bis Abspielposition trimmen (Ripple)',
    category: 'Timeline',
    agentSafe: true,
    emits: [
      'SPLIT_CLIP',
      'DELETE_CLIP',
      'ADD_TRANSITION',
      'ADD_TRANSITION_TO_CLIP',
      'UPDATE_CLIP_ANIMATION',
      'UPDATE_CLIP_AUDIO',
      'ADD_AUDIO_CROSSFADE',
      'REQUEST_SEEK',
    ],
    step: 'Ripple-Trim links',
    plan: planRippleTrim('head'),
    takes: takesPlayheadBetweenEdges,
  },
  {
    id: 'timeline.rippleTrimNext',
    keys: 'W',
    label: 'Nächsten Schnitt bis Abspielposition trimmen (Ripple)',
    category: 'Timeline',
    agentSafe: true,
    emits: [
      'SPLIT_CLIP',
      'DELETE_CLIP',
      'ADD_TRANSITION',
      'UPDATE_CLIP_ANIMATION',
      'UPDATE_CLIP_AUDIO',
      'ADD_AUDIO_CROSSFADE',
    ],
    step: 'Ripple-Trim rechts',
    plan: planRippleTrim('tail'),
    takes: takesPlayheadBetweenEdges,
  },
  {
    id: 'timeline.extendEdit',
    keys: 'E',
    label: 'Schnitt bis Abspielposition erweitern',
    category: 'Timeline',
    enabled: (state) => state.selectedClipId,
    plan: planExtend,
    takes: takesMaterial,
  },
  {
    id: 'timeline.selectAtPlayhead',
    keys: 'D',
    label: 'Clip an Abspielposition auswählen',
    category: 'Timeline',
    plan: planSelectAt,
  },
  {
    id: 'timeline.lift',
    keys: ';',
    label: 'Herausnehmen (Lücke bleibt)',
    category: 'Timeline',
    agentSafe: true,
    emits: ['LIFT_RANGE'],
    plan: () => ({ type: 'LIFT_RANGE' }),
    takes: takesRange,
  },
  {
    id: 'timeline.extract',
    keys: "'",
    label: 'Extrahieren (Lücke schließen)',
    category: 'Timeline',
    agentSafe: true,
    emits: ['EXTRACT_RANGE'],
    plan: () => ({ type: 'EXTRACT_RANGE' }),
    takes: takesRange,
  },
  {
    id: 'timeline.insert',
    keys: ',',
    label: 'Einfügen (Quelle / Pancake)',
    category: 'Timeline',
    enabled: canPlace,
    plan: planPlace('INSERT'),
  },
  {
    id: 'timeline.overwrite',
    keys: '.',
    label: 'Überschreiben (Quelle / Pancake)',
    category: 'Timeline',
    enabled: canPlace,
    plan: planPlace('OVERWRITE'),
  },
  {
    id: 'timeline.trimMode',
    keys: 'Shift+T',
    label: 'Trimmodus (nächster Schnittpunkt)',
    category: 'Timeline',
    plan: planTrimMode,
  },
]
