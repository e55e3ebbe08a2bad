import { allClips, clipsInWords } from '@/common/editing'
import { sharedTime, type TimelineClip, type TimelineTrack } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { markerOf, mediaOf } from './results'

/** Whether a voice that a tool has laid is heard in place of a clip. */
function hasVoice(tracks: TimelineTrack[], clip: TimelineClip): boolean {
  const made = (['aiVoiceSwap', 'aiDubbedSound'] as const).flatMap((key) => mediaOf(markerOf(clip, key)))
  const isMade = (other: TimelineClip) => other.type === 'audio' && made.includes(other.mediaId ?? '')
  return made.length > 0 && allClips(tracks).some((other) => isMade(other) && sharedTime(other, clip) > 0)
}

/** Tells of clips that don't speak by themselves again once such a voice is gone, whichever way it went. */
export function followSilenced({ getState, subscribe }: Pick<EditorContextValue, 'getState' | 'subscribe'>) {
  let { tracks } = getState()
  return subscribe(() => {
    const before = tracks
    tracks = getState().tracks
    if (tracks === before) return
    const isLeft = (clip: TimelineClip) =>
      clip.audio?.muted === true && hasVoice(before, clip) && !hasVoice(tracks, clip)
    const silent = allClips(tracks).filter(isLeft)
    if (silent.length > 0)
      globalToast.info(
        `Weiter stumm: ${clipsInWords(silent)}. Nimm unter „Audio“ das Häkchen bei „Stumm“ weg, um es zu hören.`,
      )
  })
}
