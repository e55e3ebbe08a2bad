import { clipEnd, type EditorState, type MediaItem, type TimelineClip } from '@/common/project'
import { briefClip, describeClip } from './clip'
import { briefMedium, describeMedium } from './media'
import { summarizeEditorState } from './summary'

/** About 8,000 tokens: with the tools and the conversation it fits into what a local model reads. */
export const STATE_CHARACTERS = 24_000

export const size = (value: unknown) => JSON.stringify(value)?.length ?? 0

/** As many of the first ones as there is room for. */
export function thatFit<Item>(items: readonly Item[], tell: (item: Item) => object, room: number): Set<Item> {
  const taken = new Set<Item>()
  let left = room
  for (const item of items) {
    left -= size(tell(item)) + 1
    if (left < 0) break
    taken.add(item)
  }
  return taken
}

/** Those that a request is most likely about come first: selected, then near to the playhead. */
function byInterest({ selectedClipIds, playheadPosition: at }: EditorState, clips: TimelineClip[]) {
  const selected = new Set(selectedClipIds)
  const distance = (clip: TimelineClip) =>
    selected.has(clip.id) ? -1 : Math.max(0, clip.start - at, at - clipEnd(clip))
  return clips.toSorted((a, b) => distance(a) - distance(b))
}

/** Of these a long project tells the first ones. */
const MOST_LISTED = 50

export interface Chosen {
  clips: TimelineClip[]
  media: MediaItem[]
}

/** The project in as much detail as a model can take, and what had to be left out. */
export function fitState(state: EditorState, { clips, media }: Chosen) {
  const meant = new Set<object>([...clips, ...media])
  const some =
    <Item extends object>(of: Set<object>, tell: (item: Item) => object) =>
    (item: Item) =>
      of.has(item) ? tell(item) : null
  const whole = summarizeEditorState(state, {
    clip: some(meant, (clip) => describeClip(state, clip)),
    medium: some(meant, describeMedium),
  })
  if (size(whole) <= STATE_CHARACTERS) return { state: whole }

  const nothing = { clip: () => null, medium: () => null }
  const all = summarizeEditorState(state, nothing)
  const markers = all.markers.slice(0, MOST_LISTED)
  const mediaBins = all.mediaBins.slice(0, MOST_LISTED).map(({ mediaIds, ...bin }) => bin)
  const room = Math.max(0, STATE_CHARACTERS - size({ ...all, markers, mediaBins }))
  const shownClips = thatFit(byInterest(state, clips), briefClip, room * 0.75)
  const used = size([...shownClips].map(briefClip))
  const shownMedia = thatFit(media, briefMedium, room - used)
  const short = summarizeEditorState(state, {
    clip: some(shownClips, briefClip),
    medium: some(shownMedia, briefMedium),
  })
  const left = `Shown in brief: ${shownClips.size} of ${clips.length} clips (selected ones and those nearest to the playhead) and ${shownMedia.size} of ${media.length} media.`
  const marked =
    markers.length < all.markers.length
      ? ` Of ${all.markers.length} markers these are the first ${markers.length}: list_markers finds the others.`
      : ''
  const help =
    'To find others, and for all details of a few, call list_state with query (words of a title, text or medium), track_id, or from and to (timeline seconds).'
  return { state: { ...short, markers, mediaBins }, note: `${left}${marked} ${help}` }
}
