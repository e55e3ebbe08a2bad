import { isMainTrack, type TimelineTrack, trackKind } from '@/common/project'
import { type MenuEntry, menuItem } from '@/ui/shell/kit'
import { lanesOnScreen } from '../gestures/lanes'
import type { Stage } from '../stage'

interface Context {
  track: TimelineTrack
  trackIndex: number
  hasAutomation: boolean
  stage: Stage
}

export function trackMenuEntries({ track, trackIndex, hasAutomation, stage }: Context): MenuEntry[] {
  const { id, type } = track
  const { editor, operations } = stage
  const tracks = stage.tracks()
  const shown = lanesOnScreen(stage.area, tracks).map((lane) => tracks.indexOf(lane.track))
  const isMain = isMainTrack(track) || track.isMainAudioTrack === true
  const carriesSound = trackKind(track).heard
  const ticked = (label: string, icon: string, checked = false, onSelect: () => void) =>
    menuItem(label, icon, onSelect, { checked })
  const toggle = (label: string, icon: string, name: 'syncLock' | 'shy') =>
    ticked(label, icon, track[name], () => operations.onTrackUpdate(id, { [name]: !track[name] }))
  const moveTo = (label: string, icon: string, toIndex = -1) =>
    menuItem(label, icon, () => operations.onTrackReorder(trackIndex, toIndex), { disabled: toIndex < 0 })
  return [
    type === 'audio' &&
      ticked('Arm for Recording', 'mic', track.armed, () =>
        editor.dispatch({ type: 'SET_TRACK_ARMED', payload: { trackId: id, armed: !track.armed } }),
      ),
    carriesSound &&
      ticked('Automation', 'bezierCurve', hasAutomation, () =>
        editor.dispatch({ type: 'TOGGLE_AUTOMATION_LANE', payload: { trackId: id, param: 'volume' } }),
      ),
    carriesSound && 'divider',
    toggle('Sync Lock', 'link', 'syncLock'),
    toggle('Shy', 'eye-off', 'shy'),
    'divider',
    moveTo('Nach oben', 'arrow_upward', shown[shown.indexOf(trackIndex) - 1]),
    moveTo('Nach unten', 'arrow_downward', shown[shown.indexOf(trackIndex) + 1]),
    'divider',
    isMain
      ? menuItem('Alle Clips entfernen', 'delete_sweep', () => operations.onTrackClear(id), {
          danger: true,
          disabled: track.clips.length === 0,
        })
      : menuItem('Spur löschen', 'delete', () => operations.onTrackDelete(id), { danger: true }),
  ]
}
