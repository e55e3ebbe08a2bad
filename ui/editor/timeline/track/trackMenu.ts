import { isMainTrack, type TimelineTrack, trackKind } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import type { MenuEntry } from '@/ui/shell/kit'
import type { TimelineOperations } from '../operations'

interface Context {
  track: TimelineTrack
  trackIndex: number
  hasAutomation: boolean
  editor: EditorContextValue
  operations: TimelineOperations
}

export function trackMenuEntries({
  track,
  trackIndex,
  hasAutomation,
  editor,
  operations,
}: Context): MenuEntry[] {
  const { id, type } = track
  const isMain = isMainTrack(track) || track.isMainAudioTrack === true
  const carriesSound = trackKind(track).heard
  const last = editor.getState().tracks.length - 1
  return [
    type === 'audio' && {
      label: 'Arm for Recording',
      icon: 'mic',
      checked: track.armed === true,
      onSelect: () =>
        editor.dispatch({ type: 'SET_TRACK_ARMED', payload: { trackId: id, armed: !track.armed } }),
    },
    carriesSound && {
      label: 'Automation',
      icon: 'bezierCurve',
      checked: hasAutomation,
      onSelect: () =>
        editor.dispatch({ type: 'TOGGLE_AUTOMATION_LANE', payload: { trackId: id, param: 'volume' } }),
    },
    carriesSound && 'divider',
    {
      label: 'Sync Lock',
      icon: 'link',
      checked: track.syncLock === true,
      onSelect: () => operations.onTrackUpdate(id, { syncLock: !track.syncLock }),
    },
    {
      label: 'Shy',
      icon: 'eye-off',
      checked: track.shy === true,
      onSelect: () => operations.onTrackUpdate(id, { shy: !track.shy }),
    },
    'divider',
    {
      label: 'Nach oben',
      icon: 'arrow_upward',
      disabled: trackIndex <= 0,
      onSelect: () => operations.onTrackReorder(trackIndex, trackIndex - 1),
    },
    {
      label: 'Nach unten',
      icon: 'arrow_downward',
      disabled: trackIndex >= last,
      onSelect: () => operations.onTrackReorder(trackIndex, trackIndex + 1),
    },
    'divider',
    isMain
      ? {
          label: 'Alle Clips entfernen',
          icon: 'delete_sweep',
          danger: true,
          disabled: track.clips.length === 0,
          onSelect: () => operations.onTrackClear(id),
        }
      : {
          label: 'Spur löschen',
          icon: 'delete',
          danger: true,
          onSelect: () => operations.onTrackDelete(id),
        },
  ]
}
