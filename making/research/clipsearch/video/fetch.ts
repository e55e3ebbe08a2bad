/*
 * Turns a video candidate into a file on disk that holds the stretch an insert needs. The stretch
 * is chosen from page facts, captions and a seen moment; then just that piece is downloaded, or a
 * short video whole if the piece fails, and the stretch is shifted inside the loaded part to avoid
 * cuts. Two clocks are in play, seconds of the video and seconds of the file, tied together by
 * `at` and `span.startS`. Downloads wait in the session's lanes, and the promise kept on the
 * candidate lets repeated requests share one run.
 */
import { hundredths } from '@/common/basics'
import { isCancel, unlessStopped } from '@/making/model'
import { steadySection } from '../../framing'
import type { SearchDeps } from '../deps/types'
import { inLane, noteRefusal, refusalFor } from '../session'
import { keywords, slotQueries, unique } from '../slot'
import type { ClipCandidate, FetchedSection, InsertSlot, VideoSection } from '../types'
import { chooseSection } from './choose'
import { seenMoment } from './moment'
import { parseVtt } from './subtitles'

/** Loaded on each side, so that the stretch can move to a place without a cut. */
const ROOM_S = 3
const TRIM_FROM_S = 0.05
/** No insert is worth more than a short video. */
const LONGEST_WHOLE_S = 600

/**
 * The end is limited only when the duration is known: 1 to 5 in a 7 s video becomes 0 to 7, but
 * with duration 0 it becomes 0 to 8.
 */
export const withRoom = ({ startS, endS }: { startS: number; endS: number }, duration = 0) => ({
  startS: hundredths(Math.max(0, startS - ROOM_S)),
  endS: hundredths(duration > 0 ? Math.min(duration, endS + ROOM_S) : endS + ROOM_S),
})

/** What is optional costs only itself when it fails. */
const optional = <T>(work: Promise<T> | undefined): Promise<T | null> =>
  Promise.resolve(work ?? null).catch(unlessStopped(null))

/**
 * A duration of 0 is unknown and turns into Infinity here, so the length alone decides the end.
 */
const fromStart = (duration: number, seconds = 3): VideoSection => ({
  startS: 0,
  endS: Math.min(duration || Infinity, Math.max(0.5, seconds)),
  how: 'von Anfang an',
})

async function sectionFor(slot: InsertSlot, candidate: ClipCandidate, deps: SearchDeps) {
  const { url, stock } = candidate
  const { session, videoInfo } = deps
  const seconds = Number(slot.seconds) || undefined
  // What a library sells shows its thing from the beginning.
  if (stock) {
    const duration = candidate.duration ?? 0
    return { duration, section: fromStart(duration, seconds) }
  }
  const facts =
    candidate.info ?? (await optional(videoInfo && inLane(session.lanes, 'pages', () => videoInfo(url))))
  // `||` rather than `??`, because a 0 must fall through to the next source.
  const duration = facts?.duration || candidate.duration || 0
  const cues = parseVtt(await optional(deps.subtitles?.(url)))
  const words = {
    queryWords: unique(keywords(slotQueries(slot).join(' '))),
    topicWords: unique(keywords(`${slot.topic ?? ''} ${slot.said ?? ''}`)),
  }
  const seen = await optional(seenMoment(slot, candidate, deps))
  if (seen) candidate.seen = seen
  return {
    duration,
    section: chooseSection({ cues, heatmap: facts?.heatmap, duration, seconds, words, seen }),
  }
}

type Loaded = Omit<FetchedSection, 'trim' | 'clean' | 'cuts'>

function noteOf(cuts: number, clean: boolean, hasMoved: boolean): string {
  if (cuts === 0) return ''
  if (!clean) return ', längste Einstellung (kürzer als die Einblendung)'
  return hasMoved ? ', auf eine Einstellung ohne Schnitt gelegt' : ', eine Einstellung ohne Schnitt'
}

/** Moves the stretch to where no cut falls into it, as far as the loaded part allows. */
async function laySteadyShot(loaded: Loaded, deps: SearchDeps): Promise<FetchedSection> {
  const { section, span, at, path } = loaded
  const length = Math.max(0.1, section.endS - section.startS)
  // Video seconds to file seconds. In a piece with span 7 to 17 and `at` 0, second 10 lies at 3;
  // in a whole file `at` equals the span's start, so both clocks agree.
  const inFile = (seconds: number) => at + seconds - span.startS
  const loadedS = span.endS - span.startS
  const prefer = inFile(section.startS)
  const plain: FetchedSection = {
    ...loaded,
    span: { startS: section.startS, endS: section.endS },
    at: prefer,
    trim: loadedS > length + TRIM_FROM_S,
  }
  const stretch = { from: at, to: at + loadedS, seconds: length, prefer }
  const steady = await optional(steadySection(path, stretch, deps))
  if (!steady) return plain
  // The way back from file to video seconds: a shot found at 4 in a piece that begins at 7 starts
  // at 7 + 4 - 0 = 11.
  const startS = hundredths(span.startS + steady.startS - at)
  const endS = hundredths(startS + steady.endS - steady.startS)
  const hasMoved = Math.abs(startS - section.startS) > TRIM_FROM_S
  const how = section.how + noteOf(steady.cuts, steady.clean, hasMoved)
  const { clean, cuts } = steady
  const laid: VideoSection = { ...section, startS, endS, how }
  return { ...loaded, section: laid, span: { startS, endS }, at: steady.startS, trim: true, clean, cuts }
}

function throwIfRefused({ session, signal }: SearchDeps, candidate: ClipCandidate) {
  signal?.throwIfAborted()
  const refusal = refusalFor(session, candidate)
  if (refusal) throw new Error(`${refusal.source} verweigert Downloads: ${refusal.reason}`)
}

async function load(slot: InsertSlot, candidate: ClipCandidate, deps: SearchDeps): Promise<FetchedSection> {
  const { session, signal, downloadSection, downloadWhole, cutSection } = deps
  /** Waits for a place; the site may have refused somebody else meanwhile. */
  const inTurn = <T>(lane: string, download: () => Promise<T>) =>
    inLane(session.lanes, lane, async () => {
      throwIfRefused(deps, candidate)
      return download()
    })
  throwIfRefused(deps, candidate)
  const { duration, section } = await sectionFor(slot, candidate, deps)
  // A library's light version is enough to look at.
  const link = candidate.stock?.preview || candidate.url
  // The spare seconds are loaded only if there is a way to cut them off again.
  const span = cutSection ? withRoom(section, duration) : { startS: section.startS, endS: section.endS }
  let failure: unknown = new Error('Der Ausschnitt ließ sich nicht laden')
  try {
    const loaded = downloadSection && (await inTurn('pieces', () => downloadSection(link, span, signal)))
    if (loaded?.path) {
      const { path, title = '' } = loaded
      return await laySteadyShot({ section, span, path, at: 0, whole: false, title }, deps)
    }
  } catch (error) {
    // A stop or a noted refusal ends the attempt here. Other failures are kept, to be thrown if
    // the whole video isn't tried.
    if (isCancel(error) || noteRefusal(session, candidate, error)) throw error
    failure = error
  }
  // An unknown duration of 0 passes this test; the limit handed to downloadWhole is then the only
  // one set here.
  if (!downloadWhole || !cutSection || duration > LONGEST_WHOLE_S) throw failure
  try {
    const whole = () => downloadWhole(link, { longestS: LONGEST_WHOLE_S }, signal)
    const { path, title = '' } = await inTurn('wholeVideos', whole)
    // The whole file begins at second 0 of the video, so the span lies at its own start time.
    return await laySteadyShot({ section, span, path, at: span.startS, whole: true, title }, deps)
  } catch (error) {
    noteRefusal(session, candidate, error)
    throw error
  }
}

/** Loads the part of a video that an insert would show; whoever asks again gets the same. */
export function fetchSection(
  slot: InsertSlot,
  candidate: ClipCandidate,
  deps: SearchDeps,
): Promise<FetchedSection> {
  // The first call decides: a later one with another slot gets the same stretch, and a failed load
  // stays failed for this candidate.
  if (!candidate.fetching) {
    candidate.fetching = load(slot, candidate, deps)
    // Keeps a rejection from being reported as unhandled while nobody waits. Callers still see it,
    // because they get the original promise.
    candidate.fetching.catch(() => {})
  }
  return candidate.fetching
}
