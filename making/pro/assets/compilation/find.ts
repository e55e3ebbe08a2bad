/*
 * Finds and downloads, for the wishes of a compilation, stretches of videos in which somebody says
 * a fitting line. A wish goes through its queries and the first few videos of each; a video must
 * have subtitles, a passage of the right length and the model's pick before its stretch is loaded.
 * Wishes run side by side and share the set of taken videos, so that two places don't show the
 * same one. Failures are collected as reasons while the search goes on, whereas an abort ends the
 * run.
 */
import { inLanes } from '@/common/async'
import { listIn, messageOf, recordsIn } from '@/common/basics'
import { keywords, parseVtt, type WebSearchDeps, youtubeId } from '@/making/research'
import { type Passage, passagesOf, SHORTEST_S } from './passages'
import { type ClipWish, PICK_SCHEMA, parsePick, pickPrompt } from './pick'

const VIDEOS_A_QUERY = 3
const WISHES_AT_ONCE = 3
/** Seconds before and after what is said. */
const LEAD_S = 0.6
const TAIL_S = 0.9
const REASONS_TOLD = 4

/**
 * Required makes all four functions mandatory, so the search calls them without checking that they
 * exist.
 */
export type CompilationDeps = Required<
  Pick<WebSearchDeps, 'youtube' | 'subtitles' | 'askText' | 'downloadSection'>
>
type Video = Awaited<ReturnType<CompilationDeps['youtube']>>[number]

/** A stretch of somebody else's video, on this computer. */
export interface FoundClip {
  wish: string
  path: string
  url: string
  title: string
  channel: string
  start_s: number
  end_s: number
  says: string
  why: string
}

interface MissingClip {
  wish: string
  /** Why there is none. */
  missing: string
}

interface Search {
  topic: string
  deps: CompilationDeps
  /** Videos of which another place has a stretch. */
  taken: Set<string>
  signal: AbortSignal
  onStatus(text: string): void
}

const textIn = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? `${value}`.trim() : ''

function wishesIn(data: Record<string, unknown>): ClipWish[] {
  const wishes = recordsIn(data.wishes)
  // A wish without an id is called by its position, the first one "1". Unreadable seconds become
  // 0, which passagesOf raises to its shortest length.
  return wishes.map(({ id, line, reference_says, seconds, queries }, index) => ({
    id: textIn(id) || `${index + 1}`,
    line: textIn(line),
    referenceSays: textIn(reference_says),
    seconds: Number(seconds) || 0,
    queries: listIn(queries).map(textIn).filter(Boolean),
  }))
}

const nameOf = ({ title, url }: Video) => title || url
/**
 * Links of different forms to the same video should count as one, so the video's id is the key
 * where the link yields one.
 */
const keyOf = ({ url }: Video) => youtubeId(url) ?? url

/** Lets what was stopped stop everything; whatever else fails is a reason. */
function reasonOf(error: unknown, { signal }: Search): string {
  signal.throwIfAborted()
  return messageOf(error)
}

/** The stretch of a video that does the job; else why there is none. */
async function passageIn(
  video: Video,
  wish: ClipWish,
  wanted: readonly string[],
  search: Search,
): Promise<{ passage: Passage; why: string } | { reason: string }> {
  const { deps, topic, signal } = search
  // A failed request for subtitles ends in the same reason as a video that has none. An abort
  // swallowed here is noticed by findClipForWish, which checks the signal right afterwards.
  const cues = parseVtt(await deps.subtitles(video.url).catch(() => null))
  if (cues.length === 0) return { reason: 'keine Untertitel' }
  const passages = passagesOf(cues, wish.seconds, wanted)
  if (passages.length === 0) return { reason: 'keine passende Stelle' }
  const about = { title: video.title ?? '', channel: video.channel ?? '' }
  try {
    const prompt = pickPrompt(wish, topic, about, passages)
    const answer = await deps.askText(prompt, { format: PICK_SCHEMA, signal })
    const pick = parsePick(answer, passages.length)
    // The index needs no further check, since parsePick only accepts numbers within the count it
    // was given.
    return pick ? { passage: passages[pick.index]!, why: pick.why } : { reason: 'keine Stelle gewählt' }
  } catch (error) {
    return { reason: reasonOf(error, search) }
  }
}

async function load(
  video: Video,
  { start, end, text }: Passage,
  { deps, signal, onStatus }: Search,
): Promise<Omit<FoundClip, 'wish' | 'why'>> {
  // The margins keep the first and last word from being clipped. A passage from 0.4 to 5 is loaded
  // from 0 to 5.9, as the start can't go below zero.
  const [startS, endS] = [Math.max(0, start - LEAD_S), end + TAIL_S]
  onStatus(`Lade „${nameOf(video)}“ (${Math.round(startS)}–${Math.round(endS)} s)…`)
  const { path } = await deps.downloadSection(video.url, { startS, endS }, signal)
  const { url, title = '', channel = '' } = video
  return { path, url, title: title ?? '', channel: channel ?? '', start_s: startS, end_s: endS, says: text }
}

async function findClipForWish(wish: ClipWish, search: Search): Promise<FoundClip | MissingClip> {
  const { topic, deps, taken, signal, onStatus } = search
  const wanted = [...new Set(keywords(`${wish.line} ${topic} ${wish.referenceSays}`))]
  const reasons: string[] = []
  // A video of unknown length passes, and its subtitles decide. For a wish of 1 second, a known
  // length must still reach SHORTEST_S.
  const isLongEnough = ({ duration }: Video) => !duration || duration >= Math.max(SHORTEST_S, wish.seconds)
  for (const query of wish.queries) {
    signal.throwIfAborted()
    onStatus(`Suche „${query}“…`)
    const results = await deps.youtube(query).catch((error) => {
      reasons.push(`${query}: ${reasonOf(error, search)}`)
      return []
    })
    const videos = results.filter((video) => video.url && !taken.has(keyOf(video)) && isLongEnough(video))
    for (const video of videos.slice(0, VIDEOS_A_QUERY)) {
      signal.throwIfAborted()
      const key = keyOf(video)
      // The list was filtered before the first of its videos was examined; during those waits
      // another lane may have taken this one.
      if (taken.has(key)) continue
      const found = await passageIn(video, wish, wanted, search)
      signal.throwIfAborted()
      if ('reason' in found) {
        reasons.push(`${nameOf(video)}: ${found.reason}`)
        continue
      }
      // Another place may have got it meanwhile.
      if (taken.has(key)) continue
      // Nothing is awaited between the last check and this claim, so two lanes can't both get the
      // video. It is claimed before the slow download, not after it.
      taken.add(key)
      try {
        return { wish: wish.id, why: found.why, ...(await load(video, found.passage, search)) }
      } catch (error) {
        // Without its stretch the video is free again for other places, and this wish goes on to
        // the next video.
        taken.delete(key)
        reasons.push(`${nameOf(video)}: ${reasonOf(error, search)}`)
      }
    }
  }
  // Only the latest reasons are told. There are none when the wish has no queries, or when every
  // hit was taken, too short or without a link.
  return { wish: wish.id, missing: reasons.slice(-REASONS_TOLD).join(' · ') || 'keine Treffer' }
}

export async function fetchCompilationClips(
  data: Record<string, unknown>,
  { deps, signal, onStatus }: Pick<Search, 'deps' | 'signal' | 'onStatus'>,
): Promise<{ clips: FoundClip[]; missing: MissingClip[] }> {
  const wishes = wishesIn(data)
  const title = textIn(data.title)
  // With topic_from set to "reference" the title is the topic even if another is given; otherwise
  // the title only fills in for an empty one.
  const topic = data.topic_from === 'reference' ? title : textIn(data.topic) || title
  const taken = new Set<string>()
  let done = 0
  const found = await inLanes(wishes, { lanes: WISHES_AT_ONCE, signal }, async (wish, index) => {
    const tell = (text: string) => onStatus(`Clip ${index + 1}/${wishes.length}: ${text}`)
    const clip = await findClipForWish(wish, { topic, deps, taken, signal, onStatus: tell })
    // Counts finished wishes, with or without a clip. Lanes finish out of order, so the index
    // wouldn't show the progress.
    onStatus(`${++done} von ${wishes.length} Clips gesucht…`)
    return clip
  })
  return {
    clips: found.filter((clip) => 'path' in clip),
    missing: found.filter((clip) => 'missing' in clip),
  }
}
