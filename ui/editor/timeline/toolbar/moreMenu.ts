import { type ActionType, actionWith } from '@/common/editing'
import type { CommandId } from '@/common/menu'
import { isCommandEnabled, whyOff } from '@/ui/editor/commands'
import type { EditorContextValue } from '@/ui/editor/state'
import { keyOf, withKey } from '@/ui/settings'
import { type MenuEntry, type MenuItem, tickItem } from '@/ui/shell/kit'
import { isOff, type ToolbarFacts } from './facts'
import type { ToolKey, ViewKey } from './fitting'
import { PLAYBACK_RATES } from './rates'
import { press, toolsForMenu } from './tools'
import { zoomToSelection } from './zoom'

interface Context {
  editor: EditorContextValue
  run(command: CommandId): void
  facts: ToolbarFacts
  hidden: readonly ToolKey[]
  hiddenView: readonly ViewKey[]
  hidesTransport: boolean
  visibleWidth(): number
}

/** An entry that does what a key does, and says which. */
const entryOf =
  ({ editor, run }: Context) =>
  (label: string, command: CommandId): MenuItem => ({
    label,
    hint: keyOf(command),
    disabled: !isCommandEnabled(command, editor.getState()),
    title: whyOff(editor.getState(), command),
    onSelect: () => run(command),
  })

function transportEntries(context: Context): MenuEntry[] {
  const { playhead } = context.editor
  const entry = entryOf(context)
  return [
    { heading: 'Wiedergabe' },
    entry('Rückwärts spulen', 'playback.backward'),
    entry('Vorwärts spulen', 'playback.forward'),
    entry('Stopp', 'playback.stop'),
    entry('Zum In-Punkt', 'playback.goToIn'),
    entry('Zum Out-Punkt', 'playback.goToOut'),
    {
      label: 'Wiedergabegeschwindigkeit',
      items: PLAYBACK_RATES.map((rate) =>
        tickItem(`${rate}x`, rate === playhead.speed, () => playhead.setPlaybackRate(rate)),
      ),
    },
    'divider',
  ]
}

function lastingEntries(context: Context): MenuEntry[] {
  const { editor, facts } = context
  const { dispatch } = editor
  const entry = entryOf(context)
  const toggle = (label: string, checked: boolean, type: ActionType): MenuItem =>
    tickItem(label, checked, () => dispatch(actionWith(type)))
  return [
    toggle('Graph Editor', facts.graphEditor, 'TOGGLE_GRAPH_EDITOR'),
    tickItem('Insert Mode', facts.insertMode, () =>
      dispatch({ type: 'SET_EDIT_MODE', payload: facts.insertMode ? 'overwrite' : 'insert' }),
    ),
    'divider',
    toggle('Frame Blending', facts.frameBlending, 'TOGGLE_COMP_FRAME_BLENDING'),
    toggle('Shy Mode', facts.shyMode, 'TOGGLE_SHY_MODE'),
    toggle('Work Area', facts.workArea, 'TOGGLE_WORK_AREA'),
    toggle('Linked Selection', facts.linkedSelection, 'TOGGLE_LINKED_SELECTION'),
    'divider',
    tickItem('RAM Preview', facts.hasRamPreview, () =>
      dispatch(
        facts.buildsRamPreview
          ? { type: 'CLEAR_RAM_PREVIEW' }
          : { type: 'SET_RAM_PREVIEW_BUILDING', payload: { building: true } },
      ),
    ),
    entry('Chapter Marker', 'timeline.addChapterMarker'),
    entry('Vorheriger Marker', 'timeline.prevMarker'),
    entry('Nächster Marker', 'timeline.nextMarker'),
    {
      label: 'Clear All Markers',
      danger: true,
      disabled: !facts.hasMarkers,
      onSelect: () => dispatch({ type: 'CLEAR_ALL_MARKERS' }),
    },
    entry('Freeze Frame', 'clip.freezeFrame'),
    'divider',
    entry('Group', 'clip.group'),
    entry('Ungroup', 'clip.ungroup'),
    entry('Merge Clips', 'clip.merge'),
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
            label: withKey(tool.entry ?? tool.title, tool.command),
            icon: tool.icon,
            checked: tool.isOn?.(facts),
            disabled: isOff(facts, tool.key),
            onSelect: () => press(tool, context.run, editor),
          })),
          'divider' as const,
        ]
      : []),
    ...(hiddenView.length
      ? [
          { heading: 'Hidden View Tools' },
          hiddenView.includes('audioScrub') &&
            tickItem('Audio Scrub', facts.scrubs, () => editor.dispatch({ type: 'TOGGLE_AUDIO_SCRUB' })),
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
