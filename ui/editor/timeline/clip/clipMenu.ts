import { type ActionType, actionWith, allClips, hasSoundInside, isHeld } from '@/common/editing'
import type { CommandId } from '@/common/menu'
import {
  clipIs,
  isOfClip,
  listedMedia,
  selectedClipIdsOf,
  sharedTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { follows, parentIdOf } from '@/common/timeline'
import { featuresWith } from '@/ui/editor/features'
import { chosenLeaders } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'
import { keyOf } from '@/ui/settings'
import { type MenuEntry, type MenuItem, menuItem } from '@/ui/shell/kit'
import { dissolveCompositions } from '../dialogs/precompose'
import { wigglingPropertiesOf } from '../dialogs/wiggle'
import type { Stage } from '../stage'
import { extractSounds } from './extractSounds'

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

interface Pressed {
  stage: Stage
  clip: TimelineClip
}

interface Context extends Pressed {
  track: TimelineTrack
  swatch(color: string | null): React.ReactNode
}

type Item = Omit<MenuItem, 'onSelect'>

const off = (title: string) => ({ disabled: true, title })

/** The selection that the clip belongs to, as keys take it, or the clip alone. */
function meantWith({ stage, clip }: Pressed): string[] {
  const { selectedClipIds } = stage.editor.getState()
  return selectedClipIds.includes(clip.id) ? selectedClipIds : [clip.id]
}

type Edit = ActionType | ((editor: EditorContextValue, clips: TimelineClip[]) => unknown)

/** What a press turns: it leaves those alone that are as wanted already. */
const SWITCHES = new Map<unknown, 'disabled' | 'shy' | 'guideLayer'>([
  ['TOGGLE_CLIP_VISIBILITY', 'disabled'],
  ['TOGGLE_CLIP_SHY', 'shy'],
  ['TOGGLE_GUIDE_LAYER', 'guideLayer'],
])

/** What pictures and sounds have alike. */
const OF_ALL: ReadonlySet<unknown> = new Set(
  'TOGGLE_CLIP_VISIBILITY TOGGLE_CLIP_SHY UPDATE_CLIP_PROPS SET_CLIP_LABEL_COLOR'.split(' '),
)

/** Sends one edit for each picture that is meant, or for each sound, or for all but the sounds beside their pictures. */
export function editMeant(context: Pressed, how: Edit, payload: object = {}) {
  const switches = SWITCHES.get(how)
  const { stage, clip } = context
  const selectedClipIds = meantWith(context)
  const meant = new Set(selectedClipIds)
  const leaders = OF_ALL.has(how) ? chosenLeaders({ ...stage.editor.getState(), selectedClipIds }) : []
  const leading = new Set(leaders.map((one) => one.clip.id))
  const isMeant = (other: TimelineClip) =>
    meant.has(other.id) &&
    ((other.type === 'audio') === (clip.type === 'audio') ||
      (leading.has(clip.id) && leading.has(other.id))) &&
    (!switches || Boolean(other[switches]) === Boolean(clip[switches]))
  const clips = stage.tracks().flatMap((one) => one.clips.filter(isMeant))
  if (typeof how === 'function') how(stage.editor, clips)
  else stage.editor.apply(clips.map(({ id }) => actionWith(how, { clipId: id, ...payload })))
}

/** In a long film only those are worth a look that are seen with the clip: others lead it nowhere. */
const MOST_PARENTS = 100

function parentEntries(
  { stage, clip }: Context,
  setParent: (parentClipId: string | null, item: Item) => MenuItem,
): MenuEntry[] {
  const parentId = parentIdOf(clip)
  const tracks = stage.tracks()
  const clips = new Map(allClips(tracks).map((one) => [one.id, one]))
  const isBeside = (other: TimelineClip) =>
    clips.size <= MOST_PARENTS || other.id === parentId || sharedTime(other, clip) > 0
  const others = tracks.flatMap((track) =>
    track.clips
      .filter((other) => other.id !== clip.id && isBeside(other))
      .map((other) =>
        setParent(other.id, {
          label: other.title || other.id,
          hint: track.name,
          checked: other.id === parentId,
          // A sound moves nowhere, and of two that follow each other neither could.
          disabled: other.type === 'audio' || follows(other, clip.id, (id) => clips.get(id)),
        }),
      ),
  )
  const none = clips.size > 1 ? 'Keine Clips zur selben Zeit' : 'Keine anderen Clips'
  if (!others.length) return [{ label: none, disabled: true }]
  return [
    parentId ? setParent(null, { label: 'Clear Parent', icon: 'link_off', danger: true }) : null,
    parentId ? 'divider' : null,
    ...others,
  ]
}

const isPrecomp = ({ type, compositionId }: TimelineClip) => type === 'precomp' && Boolean(compositionId)

function ownEntries(context: Context): MenuEntry[] {
  const { stage, clip, track } = context
  const { editor, overlay } = stage
  const state = editor.getState()
  const ids = { clipId: clip.id, trackId: track.id }
  const locked = clip.locked === true
  const isSound = clip.type === 'audio'

  const edit = (type: ActionType, item: Item, payload: object = {}): MenuItem => ({
    ...item,
    onSelect: () => editor.dispatch(actionWith(type, { ...ids, ...payload })),
  })
  const editAll = (how: Edit, item: Item, payload?: object): MenuItem => ({
    ...item,
    onSelect: () => editMeant(context, how, payload),
  })
  /** Takes away the selection that the clip belongs to, as the keys do: a picture goes with its sound. */
  const remove = (label: string, icon: string, command: CommandId, forceRipple = false): MenuItem => ({
    label: locked ? `${label} (locked)` : label,
    icon,
    danger: true,
    disabled: locked,
    hint: keyOf(command),
    onSelect: () =>
      editor.dispatch(actionWith('DELETE_SELECTED_CLIPS', { clipIds: meantWith(context), forceRipple })),
  })
  const opens = (kind: 'replaceSource' | 'timeStretch' | 'wiggler' | 'notes', item: Item): MenuItem => ({
    ...item,
    onSelect: () => overlay.set({ kind, clipId: clip.id }),
  })
  /** Chooses the clip unless it is chosen already: a press on one of a locked track leaves others chosen. */
  const chooseMeant = () => {
    if (!selectedClipIdsOf(editor.getState()).includes(clip.id))
      editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
  }
  /** Always there, but a sound has nothing that it could change. */
  const ofPictures = (item: MenuItem) => (isSound ? { ...item, ...off('Ein Ton hat kein Bild.') } : item)
  /** Of titles and drawings as well: their colours are their own. */
  const ofGraded = (item: MenuItem) =>
    clipIs(clip, 'graded') ? item : { ...item, ...off('Dieser Clip hat keine Farbkorrektur.') }
  const whileHeld = isHeld(track, clip) && off('Der Clip oder seine Spur ist gesperrt.')
  const solo = isOfClip(clip.id, state.soloClipId)
  const chosen = chosenLeaders({ ...state, selectedClipIds: meantWith(context) })

  return [
    clip.type === 'video' &&
      editAll(extractSounds, {
        label: 'Extract Audio',
        icon: 'audio',
        ...(!hasSoundInside(state, clip) && off('In diesem Clip steckt kein Ton.')),
      }),
    remove('Delete', 'delete', 'edit.delete'),
    remove('Ripple Delete', 'delete_sweep', 'timeline.rippleDelete', true),
    {
      label: 'Duplicate',
      icon: 'copy',
      hint: keyOf('clip.duplicate'),
      onSelect: () => editor.dispatch({ type: 'DUPLICATE_CLIP', payload: { clipIds: meantWith(context) } }),
    },
    clipIs(clip, 'medium') &&
      opens('replaceSource', { label: 'Replace Source...', icon: 'transitions', ...whileHeld }),
    editor.openRenderReplace && {
      label: 'Rendern und ersetzen…',
      icon: 'movie_edit',
      ...whileHeld,
      onSelect: () => editor.openRenderReplace?.(clip),
    },
    ofGraded(edit('COPY_COLOR_GRADE', { label: 'Farbkorrektur kopieren', icon: 'content_copy' })),
    ofGraded({
      label: 'Farbkorrektur einfügen',
      icon: 'content_paste',
      ...(!state.colorClipboard && off('Kopiere zuerst die Farbkorrektur eines Clips.')),
      onSelect() {
        chooseMeant()
        editor.dispatch({ type: 'PASTE_COLOR_GRADE' })
      },
    }),
    'divider',
    editAll('TOGGLE_CLIP_VISIBILITY', {
      label: clip.disabled ? 'Show Clip' : 'Hide Clip',
      icon: clip.disabled ? 'eye-off' : 'eye',
    }),
    edit('TOGGLE_CLIP_SOLO', { label: solo ? 'Unsolo' : 'Solo Clip', icon: 'solo', active: solo }),
    editAll('TOGGLE_CLIP_SHY', { label: 'Shy', icon: 'visibility_lock', checked: clip.shy === true }),
    editAll(
      'UPDATE_CLIP_PROPS',
      { label: locked ? 'Unlock' : 'Lock', icon: locked ? 'lock' : 'unlock' },
      { props: { locked: !locked } },
    ),
    ofPictures(
      editAll('TOGGLE_GUIDE_LAYER', {
        label: 'Guide Layer',
        icon: 'frame_inspect',
        checked: clip.guideLayer === true,
      }),
    ),
    'divider',
    menuItem('Pre-compose', 'layers', () => {
      chooseMeant()
      overlay.set({ kind: 'preCompose' })
    }),
    opens('timeStretch', { label: 'Time Stretch...', icon: 'rate-stretch', ...whileHeld }),
    chosen.length > 1 && {
      ...menuItem('Sequence Layers', 'stacked_line_chart', () => overlay.set({ kind: 'sequenceLayers' })),
      ...(chosen.filter(({ isFree }) => isFree).length < 2 && off('Es braucht zwei Clips, die frei sind.')),
    },
    opens('wiggler', {
      label: 'Wiggler',
      icon: 'waves',
      ...whileHeld,
      ...(wigglingPropertiesOf(clip).length === 0 && off('An diesem Clip kann nichts wackeln.')),
    }),
    isPrecomp(clip) &&
      edit(
        'OPEN_PRECOMP',
        { label: 'Open Composition', icon: 'open_in_full' },
        { compositionId: clip.compositionId },
      ),
    isPrecomp(clip) && editAll(dissolveCompositions, { label: 'Flatten Composition', icon: 'layers_clear' }),
    ofPictures({
      label: 'Set Parent',
      icon: 'account_tree',
      items: parentEntries(context, (parentClipId, item) =>
        editAll('SET_PARENT_CLIP', item, { parentClipId }),
      ),
    }),
    listedMedia(state.media).some(({ id }) => id === clip.mediaId) &&
      menuItem('Reveal in Project', 'folder', () =>
        editor.dispatch({ type: 'REVEAL_IN_PROJECT', payload: { mediaId: clip.mediaId! } }),
      ),
    opens('notes', { label: clip.notes ? 'Notes...' : 'Notes', icon: 'sticky_note_2' }),
    {
      label: 'Label-Farbe',
      icon: 'palette',
      items: LABEL_COLORS.map(([label, color]) => {
        const active = (clip.labelColor ?? null) === color
        const item = { label, title: color ?? 'No color', leading: context.swatch(color), active }
        return editAll('SET_CLIP_LABEL_COLOR', item, { color })
      }),
    },
  ]
}

export const clipMenuEntries = (context: Context): MenuEntry[] => [
  ...ownEntries(context),
  ...featuresWith('clipMenu').flatMap((feature) => feature.clipMenu(context.stage.editor, context.clip)),
]
