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
  const toggle = (label: string, icon: string, name: 'syncLock' | 'shy') => ({
    label,
    icon,
    checked: track[name] === true,
    onSelect: () => operations.onTrackUpdate(id, { [name]: !track[name] }),
  })
  const moveTo = (label: string, icon: string, index: number) => ({
    label,
    icon,
    disabled: !editor.getState().tracks[index],
    onSelect: () => operations.onTrackReorder(trackIndex, index),
  })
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
    toggle('Sync Lock', 'link', 'syncLock'),
    toggle('Shy', 'eye-off', 'shy'),
    'divider',
    moveTo('Nach oben', 'arrow_upward', trackIndex - 1),
    moveTo('Nach unten', 'arrow_downward', trackIndex + 1),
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
