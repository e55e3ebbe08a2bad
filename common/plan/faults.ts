import { isSilenced, isTrackSolo } from '@/common/audio'
import { blackStretches, endOfPictures, gapsBetween } from '@/common/editing'
import { clipEnd, type EditorState, inTimeOrder, isMainTrack, type TimelineClip } from '@/common/project'
import type { Box } from './box'
import { seconds } from './look'
import { clipsOfPart, partOf } from './parts'

/** So much of it is no slip of a cut. */
const SEEN_S = 0.3
const RAW_S = 30

const span = (from: number, to: number) => `von ${seconds(from)} bis ${seconds(to)} s`

function both(clips: readonly TimelineClip[]): [from: number, to: number] | null {
  const row = inTimeOrder([...clips])
  for (const [at, clip] of row.entries()) {
    const next = row[at + 1]
    if (next && clipEnd(clip) - next.start > SEEN_S)
      return [next.start, Math.min(clipEnd(clip), clipEnd(next))]
  }
  return null
}

/** Where a run has put a clip into its part of the frame, and nothing fills the rest. */
function halfEmpty({ tracks }: EditorState): [from: number, to: number] | null {
  const pictures = tracks.flatMap(({ clips, hidden }) =>
    hidden ? [] : clips.filter(({ type, disabled }) => !disabled && (type === 'video' || type === 'image')),
  )
  for (const clip of pictures) {
    const { w = 100, h = 100 } = (clip.props?.clipRect ?? {}) as Partial<Box>
    if (clip.planName === undefined || (w >= 100 && h >= 100)) continue
    const end = clipEnd(clip)
    const others = pictures.filter((other) => other !== clip)
    const alone = gapsBetween([...others, { ...clip, start: end }])
      .map((gap): [number, number] => [Math.max(gap.start, clip.start), Math.min(gap.end, end)])
      .find(([from, to]) => to - from > SEEN_S)
    if (alone) return alone
  }
  return null
}

/** Whether a film is only heard: captions alone stand over black. */
export const isAllBlack = ({ tracks }: Pick<EditorState, 'tracks'>): boolean =>
  endOfPictures({ tracks }) === 0 &&
  tracks.some(({ clips }) => clips.length > 0) &&
  !tracks.some(
    (track) =>
      !track.hidden &&
      track.clips.some(
        (clip) =>
          !clip.disabled &&
          (clip.type === 'sticker' ||
            clip.type === 'shape' ||
            (clip.type === 'text' && partOf(clip, track, undefined) !== 'caption')),
      ),
  )

/** What nobody wants to find in their finished film, in the user's words. */
export function faultsOf(state: EditorState): string[] {
  const { tracks, media } = state
  const mediumOf = ({ mediaId }: TimelineClip) => media.find(({ id }) => id === mediaId)
  const sounds = { ...state, tracks: tracks.filter(({ muted, type }) => !muted && type === 'audio') }
  const isHeard = (clip: TimelineClip) => !clip.disabled && !isSilenced(clip)
  const [songs, voices] = (['music', 'voice'] as const).map((part) =>
    both(clipsOfPart(sounds, part).filter(isHeard)),
  )
  const half = halfEmpty(state)
  const film = tracks.find(isMainTrack)?.clips ?? []
  const isRaw = (clip: TimelineClip) =>
    clip.type === 'video' && clip.duration > RAW_S && clip.duration > (mediumOf(clip)?.duration ?? 0) - SEEN_S
  const alone = tracks.filter((track) => isTrackSolo(track, state.trackControls))
  return [
    ...alone.map(({ name }) => `„${name}“ ist auf Solo, sonst ist nichts zu hören`),
    ...blackStretches(state)
      .filter(({ start, end, isEmpty }) => isEmpty && end - start > SEEN_S)
      .map(({ start, end }) => `${span(start, end)} ist kein Bild zu sehen`),
    ...(half ? [`${span(...half)} ist ein Teil des Bildes schwarz`] : []),
    ...(songs ? [`${span(...songs)} läuft zweierlei Musik`] : []),
    ...(voices ? [`${span(...voices)} sprechen zwei Stimmen zugleich`] : []),
    ...(film.length > 1 ? film.filter(isRaw) : []).map(
      (clip) => `„${clip.title}“ liegt ganz im Film, ${seconds(clip.duration)} s lang`,
    ),
  ]
}
