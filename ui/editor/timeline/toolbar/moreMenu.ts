import { type ActionType, actionWith } from '@/common/editing'
import type { EditorContextValue } from '@/ui/editor/state'
import { keyOf, withKey } from '@/ui/settings'
import type { MenuEntry, MenuItem } from '@/ui/shell/kit'
import type { ToolbarFacts } from './facts'
import type { ToolKey, ViewKey } from './fitting'
import { jumpToMarker } from './jumps'
import { toolsForMenu } from './tools'
import { PLAYBACK_RATES } from './transport'
import { zoomToSelection } from './zoom'

interface Context {
  editor: EditorContextValue
  facts: ToolbarFacts
  hidden: readonly ToolKey[]
  hiddenView: readonly ViewKey[]
  hidesTransport: boolean
  visibleWidth(): number
}

function transportEntries({ editor, facts }: Context): MenuEntry[] {
  const { playhead } = editor
  const { inPoint, outPoint } = facts
  const entry = (label: string, command: string, onSelect: () => void, disabled = false): MenuItem => ({
    label,
    hint: keyOf(command),
    onSelect,
    disabled,
  })
  return [
    { heading: 'Wiedergabe' },
    entry('Rückwärts spulen', 'playback.backward', playhead.shuttleReverse),
    entry('Vorwärts spulen', 'playback.forward', playhead.shuttleForward),
    entry('Stopp', 'playback.stop', playhead.stop),
    entry('Zum In-Punkt', 'playback.goToIn', () => playhead.seek(inPoint ?? 0), inPoint === null),
    entry('Zum Out-Punkt', 'playback.goToOut', () => playhead.seek(outPoint ?? 0), outPoint === null),
    {
      label: 'Wiedergabegeschwindigkeit',
      items: PLAYBACK_RATES.map((rate) => ({
        label: `${rate}x`,
        checked: rate === playhead.playbackRate,
        onSelect: () => playhead.setPlaybackRate(rate),
      })),
    },
    'divider',
  ]
}

function lastingEntries({ editor, facts }: Context): MenuEntry[] {
  const { dispatch, getState, playhead } = editor
  const toggle = (label: string, checked: boolean, type: ActionType): MenuItem => ({
    label,
    checked,
    onSelect: () => dispatch(actionWith(type)),
  })
  const ofSelection = (label: string, isEnabled: boolean, type: ActionType): MenuItem => ({
    label,
    disabled: !isEnabled,
    onSelect: () => dispatch(actionWith(type, { clipIds: getState().selectedClipIds })),
  })
  return [
    toggle('Graph Editor', facts.graphEditor, 'TOGGLE_GRAPH_EDITOR'),
    {
      label: 'Insert Mode',
      checked: facts.insertMode,
      onSelect: () => dispatch({ type: 'SET_EDIT_MODE', payload: facts.insertMode ? 'overwrite' : 'insert' }),
    },
    'divider',
    toggle('Frame Blending', facts.frameBlending, 'TOGGLE_COMP_FRAME_BLENDING'),
    toggle('Shy Mode', facts.shyMode, 'TOGGLE_SHY_MODE'),
    toggle('Work Area', facts.workArea, 'TOGGLE_WORK_AREA'),
    toggle('Linked Selection', facts.linkedSelection, 'TOGGLE_LINKED_SELECTION'),
    'divider',
    {
      label: 'RAM Preview',
      checked: facts.hasRamPreview,
      onSelect: () =>
        dispatch(
          facts.buildsRamPreview
            ? { type: 'CLEAR_RAM_PREVIEW' }
            : { type: 'SET_RAM_PREVIEW_BUILDING', payload: { building: true } },
        ),
    },
    {
      label: withKey('Chapter Marker', 'timeline.addChapterMarker'),
      onSelect: () =>
        dispatch({
          type: 'ADD_MARKER',
          payload: {
            time: playhead.getEditTime(),
            label: '',
            color: 'var(--color-accent)',
            category: 'chapter',
            isChapter: true,
          },
        }),
    },
    {
      label: withKey('Vorheriger Marker', 'timeline.prevMarker'),
      disabled: !facts.hasMarkers,
      onSelect: () => jumpToMarker(editor, -1),
    },
    {
      label: withKey('Nächster Marker', 'timeline.nextMarker'),
      disabled: !facts.hasMarkers,
      onSelect: () => jumpToMarker(editor, 1),
    },
    {
      label: 'Clear All Markers',
      danger: true,
      disabled: !facts.hasMarkers,
      onSelect: () => dispatch({ type: 'CLEAR_ALL_MARKERS' }),
    },
    {
      label: withKey('Freeze Frame', 'clip.freezeFrame'),
      disabled: !facts.canFreeze,
      onSelect() {
        const { tracks, selectedClipId: clipId } = getState()
        const trackId = tracks.find((track) => track.clips.some(({ id }) => id === clipId))?.id
        if (!clipId || !trackId) return
        const payload = { clipId, trackId, freezeTime: playhead.getEditTime(), duration: 2 }
        dispatch({ type: 'FREEZE_FRAME', payload })
      },
    },
    'divider',
    ofSelection(withKey('Group', 'clip.group'), facts.canGroup, 'GROUP_CLIPS'),
    ofSelection(withKey('Ungroup', 'clip.ungroup'), Boolean(facts.canUngroup), 'UNGROUP_CLIPS'),
    ofSelection(withKey('Merge Clips', 'clip.merge'), facts.canMerge, 'MERGE_CLIPS'),
  ]
}

export function moreMenuEntries(context: Context): MenuEntry[] {
  const { editor, facts, hidden, hiddenView } = context
  const tools = toolsForMenu(hidden)
  return [
    ...(tools.length
      ? [
          { heading: 'Hidden Tools' },
          ...tools.map((tool) => ({
            label: withKey(tool.entry!, tool.command),
            icon: tool.icon,
            checked: tool.isOn?.(facts),
            disabled: tool.isEnabled?.(facts) === false,
            onSelect: () => tool.run(editor),
          })),
          'divider' as const,
        ]
      : []),
    ...(hiddenView.length
      ? [
          { heading: 'Hidden View Tools' },
          hiddenView.includes('audioScrub') && {
            label: 'Audio Scrub',
            checked: facts.scrubs,
            onSelect: () => editor.dispatch({ type: 'TOGGLE_AUDIO_SCRUB' }),
          },
          hiddenView.includes('fpsBadge') && {
            label: 'Project FPS',
            hint: String(facts.fps),
            disabled: true,
          },
          hiddenView.includes('zoomToSel') && {
            label: 'Zoom to selection',
            disabled: !facts.hasSelection,
            onSelect: () => zoomToSelection(editor, context.visibleWidth()),
          },
          'divider' as const,
        ]
      : []),
    ...(context.hidesTransport ? transportEntries(context) : []),
    ...lastingEntries(context),
  ]
}
