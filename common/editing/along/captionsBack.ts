import { groupedBy, pick } from '@/common/basics'
import { isCaption } from '@/common/captions'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isOfClip,
  isRemapped,
  isSpoken,
  leadsFilm,
  type TimelineClip,
  type UnsaidCaption,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { keepsChangeovers } from '../ops/changeovers'
import { allClips, mapTracks } from '../ops/find'
import { sourceWaysOf } from '../ops/limits'
import { playAlike } from '../ops/moments'
import { isFreeAmong } from '../ops/ripple'
import { sourceOf } from './film/changes'
import { hiding, READ_S } from './film/fitted'
import { spokenFilm } from './film/spoken'

const middleOf = ({ start, duration }: TimelineClip) => start + duration / 2
const isAt = (clip: TimelineClip, time: number) => clip.start <= time && time < clipEnd(clip)
const isPlain = (clip: TimelineClip) => sourceOf(clip) !== undefined && !isRemapped(clip) && !clip.isReversed

const filmOf = ({ tracks }: EditorState) => tracks.find(leadsFilm)?.clips ?? []

/** The pictures that speak, and where they show a moment of a source, which a teaser does once more. */
function spokenOf(state: EditorState) {
  const film = filmOf(spokenFilm(state))
  const places = groupedBy(
    film.filter(isPlain).map((clip) => ({ ...sourceRangeOf(clip), clip })),
    ({ clip }) => sourceOf(clip),
  )
  const showing = (source: string, moment: number) =>
    (places.get(source) ?? []).filter((at) => at.in <= moment && moment < at.out).map(({ clip }) => clip)
  return { film, showing }
}

type Spoken = ReturnType<typeof spokenOf>

/** A caption that the film says no more, with the source of its sentence and the time there. */
function unsaidOf(before: EditorState, { film, showing }: Spoken, now: Spoken) {
  // What plays with its pictures is their own speech.
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const voices = allClips(before.tracks).filter((clip) => isSpoken(clip) && !led.has(clip.id))
  return (caption: TimelineClip): UnsaidCaption[] => {
    const time = middleOf(caption)
    const speaker = film.find((clip) => isAt(clip, time))
    const source = speaker && sourceOf(speaker)
    if (!source || !isPlain(speaker) || voices.some((voice) => isAt(voice, time))) return []
    const moment = sourceWaysOf(speaker).toSource(time - speaker.start)
    // Whoever takes a caption alone away wants none there.
    if (now.showing(source, moment).some(({ id }) => isOfClip(id, speaker.id))) return []
    const saidElsewhere = showing(source, moment).flatMap(({ id }) => (id === speaker.id ? [] : id))
    return [{ ...caption, start: moment - caption.duration / 2, mediaId: source, saidElsewhere }]
  }
}

/** A caption at its sentence, as far as the film shows that; nothing while others stand there. */
function saidAgain(
  { showing }: Spoken,
  clips: readonly TimelineClip[],
  { mediaId, saidElsewhere, ...unsaid }: UnsaidCaption,
) {
  const speaker = showing(mediaId!, middleOf(unsaid)).find(
    ({ id }) => !saidElsewhere?.some((one) => isOfClip(id, one)),
  )
  if (!speaker) return undefined
  const start = speaker.start + sourceWaysOf(speaker).toClip(unsaid.start)
  const { hiddenHead = 0, hiddenTail = 0 } = unsaid
  const head = Math.max(-hiddenHead, speaker.start - start)
  const tail = Math.max(-hiddenTail, start + unsaid.duration - clipEnd(speaker))
  // Where a teaser said it, somebody may have corrected it.
  const written = pick({ ...clips.find(({ id }) => id === unsaid.id) }, ['title', 'props', 'captionData'])
  const shown = hiding({ ...unsaid, ...written, start }, head, tail)
  const others = clips.filter(({ id }) => id !== shown.id)
  return isFreeAmong(others, shown) && shown.duration >= READ_S ? shown : undefined
}

/** Captions go with a sentence that is cut away, and come back when that is pulled out again. */
export function captionsBack(before: EditorState, after: EditorState, isFilmCut = true): EditorState {
  if (isFilmCut && playAlike(filmOf(before), filmOf(after))) return after
  let spoken: Spoken[] | undefined
  const known = new Map(before.tracks.map((track) => [track.id, track]))
  // What lies on another track now, or in a composition, is still said.
  const others = after.compositions.filter(({ id }) => id !== after.activeCompositionId)
  const all = [after, ...others].flatMap(({ tracks }) => tracks.flatMap(({ clips }) => clips))
  const there = new Set(all.map(({ id }) => id))
  return mapTracks(after, (track) => {
    const was = known.get(track.id)
    if (!was || track.locked || leadsFilm(track)) return track
    const gone = was.clips.filter((clip) => !there.has(clip.id) && isCaption(clip))
    if (gone.length === 0 && !track.unsaid?.length) return track
    spoken ??= [before, keepsChangeovers(before, after)].map(spokenOf)
    const [said, now] = spoken
    const isNew = ({ id }: TimelineClip) => !track.unsaid?.some((caption) => caption.id === id)
    const fresh = gone.filter(isNew).flatMap(unsaidOf(before, said!, now!))
    let { clips } = track
    const unsaid = [...(track.unsaid ?? []), ...fresh].filter((caption) => {
      const back = saidAgain(now!, clips, caption)
      // Until then it stands where else the sentence is said, if that has none.
      const shown =
        back ?? (fresh.includes(caption) && saidAgain(now!, clips, { ...caption, saidElsewhere: [] }))
      if (shown) clips = [...clips.filter(({ id }) => id !== shown.id), shown]
      return !back
    })
    return { ...track, clips: clips === track.clips ? clips : inTimeOrder(clips), unsaid }
  })
}
