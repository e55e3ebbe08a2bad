/*
 * Gathers the props of a preview from the project's state and the playhead, and hands on the
 * playhead's actions under handler names.
 */
import { shallowEqual } from '@/common/store'
import { useEditorSelector, usePlayheadContext, usePlayheadStatus, usePlayheadTime } from '@/ui/editor/state'

export function usePreviewProps() {
  const { getClockAnchor, seek, play, pause } = usePlayheadContext()
  const currentTime = usePlayheadTime()
  const playing = usePlayheadStatus((clock) => clock.playing)
  const playbackRate = usePlayheadStatus((clock) => clock.playbackRate)
  // Each run builds a new object; the comparison by fields keeps equal values from counting as a
  // change.
  const state = useEditorSelector(
    ({ tracks, media, fps, canvasSettings, effectsPreview, selectedClipId }) => ({
      tracks,
      media,
      fps,
      canvasSettings,
      effectsPreview,
      externalSelectedClipId: selectedClipId,
    }),
    shallowEqual,
  )
  return {
    ...state,
    currentTime,
    playing,
    playbackRate,
    getClockAnchor,
    onSeek: seek,
    onPlay: play,
    onPause: pause,
  }
}
