import { type ActionType, actionWith, isHeld, soundBeside } from '@/common/editing'
import {
  clipIs,
  listedMedia,
  selectedClipIdsOf,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { follows, parentIdOf } from '@/common/timeline'
import { featuresWith } from '@/ui/editor/features'
import { keyOf } from '@/ui/settings'
import type { MenuEntry, MenuItem } from '@/ui/shell/kit'
import { dissolveComposition } from '../dialogs/precompose'
import type { Stage } from '../stage'

const LABEL_COLORS: [name: string, color: string | null][] = [
  ['Rot', '#ef4444'],
  ['Orange', '#f59e0b'],
  ['Grün', '#22c55e'],
  ['Blau', '#3b82f6'],
  ['Violett', '#a855f7'],
  ['Rosa', '#ec4899'],
  ['Cyan', '#06b6d4'],
  ['Keine', null],
]

interface Context {
  stage: Stage
  clip: TimelineClip
  track: TimelineTrack
  swatch(color: string | null): React.ReactNode
}

type Build = (context: Context) => MenuEntry

const edit =
  (type: ActionType, item: Omit<MenuItem, 'onSelect'>, payload: object = {}): Build =>
  ({ stage, clip, track }) => ({
    ...item,
    onSelect: () =>
      stage.editor.dispatch(actionWith(type, { clipId: clip.id, trackId: track.id, ...payload })),
  })

/** The selection that the clip belongs to, as keys take it, or the clip alone. */
function meantWith({ stage, clip }: Context): string[] {
  const { selectedClipIds } = stage.editor.getState()
  return selectedClipIds.includes(clip.id) ? selectedClipIds : [clip.id]
}

/** Chooses the clip unless it is chosen already: a press on one of a locked track leaves others chosen. */
function chooseMeant({ stage: { editor }, clip }: Context) {
  if (!selectedClipIdsOf(editor.getState()).includes(clip.id))
    editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
}

/**
 * An entry that sends one edit for each picture that is meant, or for each sound. A switch leaves those alone that are
 * as wanted already.
 */
const editAll =
  (
    type: ActionType,
    item: Omit<MenuItem, 'onSelect'>,
    { switches, ...payload }: { switches?: 'disabled' | 'shy' | 'guideLayer' } & Record<string, unknown> = {},
  ): Build =>
  (context) => ({
    ...item,
    onSelect() {
      const { stage, clip } = context
      const ids = new Set(meantWith(context))
      const isMeant = (other: TimelineClip) =>
        ids.has(other.id) &&
        (other.type === 'audio') === (clip.type === 'audio') &&
        (!switches || Boolean(other[switches]) === Boolean(clip[switches]))
      const clips = stage.tracks().flatMap((track) => track.clips.filter(isMeant))
      stage.editor.apply(clips.map(({ id }) => actionWith(type, { clipId: id, ...payload })))
    },
  })

/** Takes away the selection that the clip belongs to, as the keys do: a picture goes with its sound. */
const remove =
  (item: Omit<MenuItem, 'onSelect'>, forceRipple?: true): Build =>
  (context) => ({
    ...item,
    onSelect: () =>
      context.stage.editor.dispatch({
        type: 'DELETE_SELECTED_CLIPS',
        payload: { clipIds: meantWith(context), forceRipple },
      }),
  })

const isLocked = (clip: TimelineClip) => clip.locked === true

function parentEntries({ stage, clip }: Context): MenuEntry[] {
  const setParent = (parentClipId: string | null) =>
    stage.editor.dispatch({ type: 'SET_PARENT_CLIP', payload: { clipId: clip.id, parentClipId } })
  const parentId = parentIdOf(clip)
  const tracks = stage.tracks()
  const clips = new Map(tracks.flatMap((track) => track.clips).map((one) => [one.id, one]))
  const others = tracks.flatMap((track) =>
    track.clips
      .filter((other) => other.id !== clip.id)
      .map((other) => ({
        label: other.title || other.id,
        hint: track.name,
        checked: other.id === parentId,
        // Neither could move without the other.
        disabled: follows(other, clip.id, (id) => clips.get(id)),
        onSelect: () => setParent(other.id),
      })),
  )
  if (!others.length) return [{ label: 'Keine anderen Clips', disabled: true }]
  return [
    parentId
      ? { label: 'Clear Parent', icon: 'link_off', danger: true, onSelect: () => setParent(null) }
      : null,
    parentId ? 'divider' : null,
    ...others,
  ]
}

const isPrecomp = ({ type, compositionId }: TimelineClip) => type === 'precomp' && Boolean(compositionId)

/** Always there, but a sound has nothing that it could change. */
const ofPictures =
  (build: Build): Build =>
  (context) => {
    const entry = build(context)
    const isItem = entry && typeof entry === 'object' && 'label' in entry
    return isItem && context.clip.type === 'audio' ? { ...entry, disabled: true } : entry
  }

const ENTRIES: Build[] = [
  (context) =>
    context.clip.type === 'video' &&
    editAll('EXTRACT_AUDIO_FROM_CLIP', {
      label: 'Extract Audio',
      icon: 'audio',
      disabled: soundBeside(context.stage.editor.getState(), context.clip) !== undefined,
    })(context),
  (context) => {
    const locked = isLocked(context.clip)
    const label = locked ? 'Delete (locked)' : 'Delete'
    const item = { label, icon: 'delete', danger: true, disabled: locked, hint: keyOf('edit.delete') }
    return remove(item)(context)
  },
  (context) => {
    const locked = isLocked(context.clip)
    const label = locked ? 'Ripple Delete (locked)' : 'Ripple Delete'
    const item = {
      label,
      icon: 'delete_sweep',
      danger: true,
      disabled: locked,
      hint: keyOf('timeline.rippleDelete'),
    }
    return remove(item, true)(context)
  },
  (context) => ({
    label: 'Duplicate',
    icon: 'copy',
    hint: keyOf('clip.duplicate'),
    onSelect: () =>
      context.stage.editor.dispatch({ type: 'DUPLICATE_CLIP', payload: { clipIds: meantWith(context) } }),
  }),
  ({ stage, clip, track }) =>
    clipIs(clip, 'medium') && {
      label: 'Replace Source...',
      icon: 'transitions',
      disabled: isHeld(track, clip),
      onSelect: () => stage.overlay.set({ kind: 'replaceSource', clipId: clip.id }),
    },
  ({ stage, clip, track }) =>
    stage.editor.openRenderReplace && {
      label: 'Rendern und ersetzen…',
      icon: 'movie_edit',
      disabled: isHeld(track, clip),
      onSelect: () => stage.editor.openRenderReplace?.(clip),
    },
  ofPictures(edit('COPY_COLOR_GRADE', { label: 'Farbkorrektur kopieren', icon: 'content_copy' })),
  ofPictures((context) => {
    const { editor } = context.stage
    return {
      label: 'Farbkorrektur einfügen',
      icon: 'content_paste',
      disabled: !editor.getState().colorClipboard,
      onSelect() {
        chooseMeant(context)
        editor.dispatch({ type: 'PASTE_COLOR_GRADE' })
      },
    }
  }),
  () => 'divider',
  (context) => {
    const { disabled } = context.clip
    const item = { label: disabled ? 'Show Clip' : 'Hide Clip', icon: disabled ? 'eye-off' : 'eye' }
    return editAll('TOGGLE_CLIP_VISIBILITY', item, { switches: 'disabled' })(context)
  },
  (context) => {
    const solo = context.stage.editor.getState().soloClipId === context.clip.id
    return edit('TOGGLE_CLIP_SOLO', { label: solo ? 'Unsolo' : 'Solo Clip', icon: 'solo', active: solo })(
      context,
    )
  },
  (context) => {
    const item = { label: 'Shy', icon: 'visibility_lock', checked: context.clip.shy === true } as const
    return editAll('TOGGLE_CLIP_SHY', item, { switches: 'shy' })(context)
  },
  (context) => {
    const locked = isLocked(context.clip)
    const item = { label: locked ? 'Unlock' : 'Lock', icon: locked ? 'lock' : 'unlock' }
    return editAll('UPDATE_CLIP_PROPS', item, { props: { locked: !locked } })(context)
  },
  ofPictures((context) => {
    const checked = context.clip.guideLayer === true
    const item = { label: 'Guide Layer', icon: 'frame_inspect', checked } as const
    return editAll('TOGGLE_GUIDE_LAYER', item, { switches: 'guideLayer' })(context)
  }),
  () => 'divider',
  (context) => ({
    label: 'Pre-compose',
    icon: 'layers',
    onSelect() {
      chooseMeant(context)
      context.stage.overlay.set({ kind: 'preCompose' })
    },
  }),
  ({ stage, clip }) => ({
    label: 'Time Stretch...',
    icon: 'rate-stretch',
    onSelect: () => stage.overlay.set({ kind: 'timeStretch', clipId: clip.id }),
  }),
  (context) =>
    meantWith(context).length > 1 && {
      label: 'Sequence Layers',
      icon: 'stacked_line_chart',
      onSelect: () => context.stage.overlay.set({ kind: 'sequenceLayers' }),
    },
  ofPictures(({ stage, clip }) => ({
    label: 'Wiggler',
    icon: 'waves',
    onSelect: () => stage.overlay.set({ kind: 'wiggler', clipId: clip.id }),
  })),
  (context) =>
    isPrecomp(context.clip) &&
    edit(
      'OPEN_PRECOMP',
      { label: 'Open Composition', icon: 'open_in_full' },
      { compositionId: context.clip.compositionId },
    )(context),
  ({ stage, clip, track }) =>
    isPrecomp(clip) && {
      label: 'Flatten Composition',
      icon: 'layers_clear',
      onSelect: () => dissolveComposition(stage.editor, { clipId: clip.id, trackId: track.id }),
    },
  ofPictures((context) => ({ label: 'Set Parent', icon: 'account_tree', items: parentEntries(context) })),
  ({ stage: { editor }, clip }) =>
    listedMedia(editor.getState().media).some(({ id }) => id === clip.mediaId)
      ? {
          label: 'Reveal in Project',
          icon: 'folder',
          onSelect: () => editor.dispatch({ type: 'REVEAL_IN_PROJECT', payload: { mediaId: clip.mediaId! } }),
        }
      : null,
  ({ stage, clip }) => ({
    label: clip.notes ? 'Notes...' : 'Notes',
    icon: 'sticky_note_2',
    onSelect: () => stage.overlay.set({ kind: 'notes', clipId: clip.id }),
  }),
  (context) => ({
    label: 'Label-Farbe',
    icon: 'palette',
    items: LABEL_COLORS.map(([name, color]) => {
      const item = {
        label: name,
        title: color ?? 'No color',
        leading: context.swatch(color),
        active: (context.clip.labelColor ?? null) === color,
      }
      return editAll('SET_CLIP_LABEL_COLOR', item, { color })(context)
    }),
  }),
]

export const clipMenuEntries = (context: Context): MenuEntry[] => [
  ...ENTRIES.map((build) => build(context)),
  ...featuresWith('clipMenu').flatMap((feature) => feature.clipMenu(context.stage.editor, context.clip)),
]
