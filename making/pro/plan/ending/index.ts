import { thousandths, withComma } from '@/common/basics'
import { actionWith, changedAlone, type EditorAction, isHeld } from '@/common/editing'
import { clipsOfPart, laidBehind, lookAtFilm, sharesFrame, wholeFrame } from '@/common/plan'
import {
  clipEnd,
  type EditorState,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { heldClip, lastMainClip } from './held'
import { type EndingPlace, isEndingTrack, isRunsEnding, sparksLayer, stickerLayer, textLayer } from './layers'
import { endingWish, strobeLoop } from './request'

export { earlierEnding } from './earlier'
export { endingWish } from './request'

/** How near its end music must end to go on with it. */
const MUSIC_NEAR_S = 0.75
const LEAST_MUSIC_S = 0.05

interface Ending {
  actions: EditorAction[]
  /** For the user. */
  report: string[]
  /** Seconds; null when none was built. */
  endsAt: number | null
}

/** Music that ends about then, and may change. */
const musicUntil = (film: EditorState, end: number) =>
  clipsOfPart({ ...film, tracks: film.tracks.filter(({ locked }) => !locked) }, 'music').filter(
    (clip) => !clip.locked && Math.abs(clipEnd(clip) - end) <= MUSIC_NEAR_S,
  )

/** Music that ends with the film plays out over the ending. */
function longerMusic(state: EditorState, end: number, holdS: number) {
  // A piece that another one follows would be heard beside it.
  const near = musicUntil(state, end).filter(
    (clip, _, all) => !all.some(({ start }) => start > clip.start && start >= clipEnd(clip) - LEAST_MUSIC_S),
  )
  return near.flatMap((clip) => {
    const length = state.media.find(({ id }) => id === clip.mediaId)?.duration
    const more = length ? Math.max(0, Math.min(holdS, length - sourceRangeOf(clip).out)) : holdS
    if (more <= LEAST_MUSIC_S) return []
    const payload = { clipId: clip.id, newStart: clip.start, newDuration: clip.duration + more }
    return [
      {
        action: actionWith('TRIM_CLIP', payload),
        line: `Ende: Musik läuft ${withComma(more, 1)} s weiter`,
      },
    ]
  })
}

/** Edits that take an ending away with all that was made for it: its tracks, and what music played it out. */
function withoutEnding(state: EditorState): EditorAction[] {
  const endings = state.tracks.flatMap(({ clips }) => clips.filter(isRunsEnding))
  const isLeft = ({ id, clips }: TimelineTrack) => isEndingTrack(id) && clips.every(isRunsEnding)
  const removing: EditorAction[] = [
    ...endings.map(({ id }) => actionWith('DELETE_SELECTED_CLIPS', { clipIds: [id], forceRipple: true })),
    ...state.tracks.filter(isLeft).map(({ id }) => actionWith('DELETE_TRACK', { trackId: id })),
  ]
  if (endings.length === 0) return removing
  const end = Math.max(...endings.map(clipEnd))
  const mayShorten = musicUntil(state, end).map(({ id }) => id)
  const isOfRun = ({ runId }: TimelineClip) => runId !== undefined
  return [...removing, ...lookAtFilm(changedAlone(state, removing), { isOfRun, mayShorten }).actions]
}

/** What the user has changed or locked and went out with an earlier ending keeps pictures to its end. */
function holdWith({ tracks }: EditorState, { start, end }: { start: number; end: number }, holdS: number) {
  const stays = tracks.flatMap((track) =>
    track.clips.filter((clip) => clip.runId === undefined || isHeld(track, clip)),
  )
  // A closing text goes to where the new ending begins.
  const ends = stays
    .filter((clip) => clipEnd(clip) <= end + LEAST_MUSIC_S)
    .map((clip) => (clip.isEnding ? start + clip.duration : clipEnd(clip)))
  return Math.max(holdS, ...ends.map((one) => thousandths(one - start)))
}

/** Lets a film go out on its last picture, in place of an ending that a run has built before. */
export function endingActions(
  before: EditorState,
  request: Readonly<Record<string, unknown>>,
  /** Clips that lay over the ending of before, by how many seconds later. */
  over: Readonly<Record<string, number>> = {},
): Ending {
  const wish = endingWish(request)
  const { strobePerS, sticker, text, sparks } = wish
  if (!(wish.holdS > 0) || !lastMainClip(before, { talk: true }))
    return { actions: [], report: [], endsAt: null }
  const stays = (reason: string): Ending => ({
    actions: [],
    report: [`Ende: ${reason} und bleibt, wie es ist`],
    endsAt: null,
  })
  const endings = before.tracks.flatMap((track) =>
    track.clips
      .filter(({ isEnding }) => isEnding)
      .map((clip) => ({ clip, isMain: isMainTrack(track), isLocked: isHeld(track, clip) })),
  )
  const own = endings.filter(({ clip }) => clip.runId === undefined)
  if (own.some(({ isMain }) => isMain)) return stays('es wurde von Hand geändert')
  // Over black, a closing text that somebody has locked gets a picture again.
  const isWhole = endings.some(({ isMain }) => isMain)
  if (lastMainClip(before)!.track.locked || (isWhole && endings.some(({ isLocked }) => isLocked)))
    return stays('es ist gesperrt')
  const removing = withoutEnding(before)
  const state = changedAlone(before, removing)
  const last = lastMainClip(state, { talk: true })!

  const mark = Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36)).join('')
  const start = clipEnd(last.clip)
  const end = Math.max(0, ...endings.map(({ clip }) => clipEnd(clip)))
  const holdS = holdWith(state, { start, end }, wish.holdS)
  const loop = strobeLoop(strobePerS, wish.strobeLow)
  const place: EndingPlace = { mark, start, holdS, ...(loop && { animation: { loop } }) }
  const medium = state.media.find(({ id }) => id === last.clip.mediaId)
  // The picture beside it ends before.
  const clip = sharesFrame(state, last.clip)
    ? { ...last.clip, props: { ...last.clip.props, ...wholeFrame(state, medium) } }
    : last.clip
  // Whoever fades out at the end of the film does that with this picture.
  const fade = last.clip.transitionOut ?? endings.find(({ isMain }) => isMain)?.clip.transitionOut
  const held = { ...heldClip(clip, medium, { id: `ending_${mark}`, ...place }), transitionOut: fade }
  const isOwn = (type: TimelineClip['type']) => own.some(({ clip }) => clip.type === type)
  const layers = [
    sticker && !isOwn('sticker') ? stickerLayer(state, sticker, place) : null,
    text && !isOwn('text') ? textLayer(state, text, place) : null,
    sparks && !isOwn('effect') ? sparksLayer(state, sparks, place, wish) : null,
  ].filter((layer) => layer !== null)
  const behind = laidBehind(before)
  const moves = before.tracks.flatMap(({ clips }) =>
    clips.flatMap((one) => {
      const isOwn = own.some(({ clip: { id } }) => id === one.id)
      const along = over[one.id]
      const later = along !== undefined ? along - holdS : isOwn ? -holdS : behind.get(one.id)
      return later === undefined ? [] : [{ clipId: one.id, newStart: start + holdS + later }]
    }),
  )
  const music = longerMusic(state, start, holdS)
  const flashes = loop ? `, Schleife „Stroboskop“ ${strobePerS}×/s` : ''
  return {
    actions: [
      ...removing,
      ...(fade ? [actionWith('ADD_TRANSITION', { clipAId: last.clip.id, transition: null })] : []),
      actionWith('ADD_CLIP_TO_TRACK', { trackId: last.track.id, clip: held }),
      ...layers.flatMap(({ actions }) => actions),
      ...(moves.length > 0 ? [actionWith('MOVE_ALONG', { moves })] : []),
      ...music.map(({ action }) => action),
    ],
    report: [
      `Ende: das letzte Bild bleibt ${withComma(holdS, 1)} s stehen${flashes}`,
      ...layers.map(({ report }) => report),
      ...music.map(({ line }) => line),
    ],
    endsAt: start + holdS,
  }
}
