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
  const { dispatch } = stage.editor
  const tracks = stage.tracks()
  const shown = lanesOnScreen(stage.area, tracks).map((lane) => tracks.indexOf(lane.track))
  const isMain = isMainTrack(track) || track.isMainAudioTrack === true
  const carriesSound = trackKind(track).heard
  const ticked = (label: string, icon: string, checked = false, onSelect: () => void) =>
    menuItem(label, icon, onSelect, { checked })
  const toggle = (label: string, icon: string, name: 'syncLock' | 'shy') =>
    ticked(label, icon, track[name], () =>
      dispatch({ type: 'UPDATE_TRACK', payload: { trackId: id, updates: { [name]: !track[name] } } }),
    )
  const moveTo = (label: string, icon: string, toIndex = -1) => {
    const reorder = () => dispatch({ type: 'REORDER_TRACKS', payload: { fromIndex: trackIndex, toIndex } })
    return menuItem(label, icon, reorder, { disabled: toIndex < 0 })
  }
  const remove = (type: 'CLEAR_TRACK' | 'DELETE_TRACK') => dispatch({ type, payload: { trackId: id } })
  return [
    type === 'audio' &&
      ticked('Arm for Recording', 'mic', track.armed, () =>
        dispatch({ type: 'SET_TRACK_ARMED', payload: { trackId: id, armed: !track.armed } }),
      ),
    carriesSound &&
      ticked('Automation', 'bezierCurve', hasAutomation, () =>
        dispatch({ type: 'TOGGLE_AUTOMATION_LANE', payload: { trackId: id, param: 'volume' } }),
      ),
    carriesSound && 'divider',
    toggle('Sync Lock', 'link', 'syncLock'),
    toggle('Shy', 'eye-off', 'shy'),
    'divider',
    moveTo('Nach oben', 'arrow_upward', shown[shown.indexOf(trackIndex) - 1]),
    moveTo('Nach unten', 'arrow_downward', shown[shown.indexOf(trackIndex) + 1]),
    'divider',
    isMain
      ? menuItem('Alle Clips entfernen', 'delete_sweep', () => remove('CLEAR_TRACK'), {
          danger: true,
          disabled: track.clips.length === 0,
        })
      : menuItem('Spur löschen', 'delete', () => remove('DELETE_TRACK'), { danger: true }),
  ]
}
