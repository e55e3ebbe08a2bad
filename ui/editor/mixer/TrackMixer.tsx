/*
 * Lays out the mixer: a strip for each track that can sound, the master strip, and below them the
 * loudness readout and target. soundingTracks decides which tracks appear, and TrackStrip binds
 * one track to its controls in the editor state. Fader moves and button clicks leave as
 * dispatches, and the new values return through the selectors.
 */
import { clipCarriesAudio, isTrackMuted, isTrackSolo } from '@/common/audio'
import { counted } from '@/common/basics'
import {
  type AudioTrackType,
  type EditorState,
  mediumOf,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { shallowEqual } from '@/common/store'
import { clipsWithin } from '@/common/timeline'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { ChannelStrip } from './ChannelStrip'
import { LoudnessReadout } from './LoudnessReadout'
import { LoudnessTargetPicker } from './LoudnessTargetPicker'

/**
 * Types without an entry, stereo among them, give undefined, for which ChannelStrip assumes two
 * channels.
 */
const CHANNEL_COUNTS: Partial<Record<AudioTrackType, number>> = { '5.1': 6, '7.1': 8 }

/** The tracks that can be heard, in the order of the timeline. */
export function soundingTracks(state: Pick<EditorState, 'tracks' | 'media' | 'compositions'>) {
  const isHeard = (clip: TimelineClip) => clipCarriesAudio(clip, mediumOf(clip, state.media))
  return state.tracks.filter(
    (track) =>
      track.type === 'audio' ||
      (track.type === 'video' && clipsWithin([track], state.compositions).some(isHeard)),
  )
}

function TrackStrip({ track }: { track: TimelineTrack }) {
  const { dispatch } = useEditor()
  // The whole record is selected, because mute and solo are worked out from the controls of all
  // tracks and not from this track's entry alone.
  const controls = useEditorSelector((state) => state.trackControls)
  // Shared by the three actions; the volume action adds its number to a copy.
  const payload = { trackId: track.id }
  return (
    <ChannelStrip
      trackId={track.id}
      name={track.name || track.id}
      channelCount={CHANNEL_COUNTS[track.audioTrackType ?? 'stereo']}
      volume={controls[track.id]?.volume ?? 100}
      isMuted={isTrackMuted(track, controls)}
      isSolo={isTrackSolo(track, controls)}
      onVolume={(volume) => dispatch({ type: 'SET_TRACK_VOLUME', payload: { ...payload, volume } })}
      onMute={() => dispatch({ type: 'TOGGLE_MUTE', payload })}
      onSolo={() => dispatch({ type: 'TOGGLE_SOLO', payload })}
    />
  )
}

export function TrackMixer() {
  const { dispatch } = useEditor()
  // The filter builds a new array on each run. Comparing the entries keeps the mixer from
  // rendering again when the same tracks come back.
  const tracks = useEditorSelector(soundingTracks, shallowEqual)
  // A project without a stored master volume is shown at 100 percent.
  const masterVolume = useEditorSelector((state) => state.masterVolume ?? 100)
  return (
    <div className="clear-of-runs flex h-full min-h-0 flex-col gap-3 overflow-y-auto p-3">
      <header className="flex items-baseline justify-between">
        <h2 className="font-semibold text-xs">Audiospur-Mixer</h2>
        <span className="text-[11px] text-muted">{counted(tracks.length, 'Spur', 'Spuren')}</span>
      </header>
      <div className="flex scroll-pr-20 gap-2 overflow-x-auto pb-2">
        {tracks.map((track) => (
          <TrackStrip key={track.id} track={track} />
        ))}
        {/* In sight however many tracks there are. */}
        <div className="sticky right-0 flex shrink-0 rounded-lg bg-surface-1">
          <ChannelStrip
            trackId={null}
            name="Master"
            volume={masterVolume}
            onVolume={(payload) => dispatch({ type: 'SET_MASTER_VOLUME', payload })}
          />
        </div>
      </div>
      <div className="flex flex-wrap gap-2">
        <LoudnessReadout />
        <LoudnessTargetPicker />
      </div>
    </div>
  )
}
