import { generateId, isNumber } from '@/common/basics'
import { wouldShowItself } from '@/common/editing'
import {
  CLIP_KINDS,
  type ClipType,
  type Composition,
  CUT_TOLERANCE_S,
  type EditorState,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { shownEnd } from '@/common/timeline'
import { world } from '@/making/world'
import type { ToolInput } from '../../types'
import { isText, listed, mediumNamed, oneNamed, refuse, timeInFile } from '../input'
import { endsWithFilm, filmLength, roomInFilm } from '../tail'
import { rowEnd } from './clipPlace'

/** How long pictures and words stand when nobody says it. */
const UNKNOWN_SECONDS = 5

export type Draft = Partial<TimelineClip> & { text?: string } & ToolInput

/** Files say themselves what kind of clip plays them; of a film the sound alone can be wanted. */
function typeFor(given: ClipType | undefined, medium: MediaItem | undefined, notes: string[]) {
  const kind = medium && Object.hasOwn(CLIP_KINDS, medium.type) ? (medium.type as ClipType) : undefined
  if (!kind || given === kind || (given === 'audio' && kind === 'video')) return given
  if (given)
    notes.push(`${medium!.id} is ${kind === 'video' ? 'a film' : `of type ${kind}`}, so the clip is too`)
  return kind
}

/** A composition that the open one can show; any other clip of one would be black. */
const compositionNamed = (state: EditorState, wanted: string): Composition =>
  oneNamed(
    state.compositions.filter(({ id }) => !wouldShowItself(state, { type: 'precomp', compositionId: id })),
    wanted,
    'composition',
  )

/** What only another tool or the user can make; a clip without it would show nothing. */
const FILLED_ELSEWHERE: Partial<Record<ClipType, [field: keyof TimelineClip, help: string]>> = {
  effect: ['effectId', 'name a look with clip.effectId, such as that of an effect clip in list_state'],
  graphic: ['graphicDocument', 'call insert_graphic or create_graphic'],
  precomp: ['compositionId', 'give the id or name of a composition as clip.compositionId'],
  '3dModel': ['modelData', 'the user imports 3D models from files'],
}

function checkFields(clip: Draft) {
  const { type, text, title, url, emoji, props = {} } = clip
  if (!type) return refuse(`missing: clip.type (${listed(Object.keys(CLIP_KINDS))})`)
  const [field, help] = FILLED_ELSEWHERE[type] ?? []
  if (field && !clip[field]) refuse(`a ${type} clip can't be made of these fields — ${help}`)
  const words = text ?? props.text ?? title
  if (type === 'text' && !(isText(words) && words.trim())) refuse('missing: clip.text, its words')
  if (type === 'sticker' && !(url ?? emoji ?? props.emoji ?? props.stickerSrc ?? props.isGiphy))
    refuse('missing: clip.emoji, such as "🔥"')
}

/** How long it stands when nobody says it: to the end of what it plays, and a ground as long as the film. */
function usualLength(
  state: EditorState,
  { type, start, inPoint, outPoint }: Draft,
  { medium, inner }: { medium?: MediaItem; inner?: Composition },
): number {
  const end = inner ? shownEnd(inner.tracks) || inner.duration : (medium?.subclipOut ?? medium?.duration)
  const rest = (isNumber(outPoint) ? outPoint : (end ?? 0)) - (isNumber(inPoint) ? inPoint : 0)
  if (medium?.type !== 'image' && rest > 0) return rest
  return (type === 'solid' && start === 0 && filmLength(state)) || UNKNOWN_SECONDS
}

/** The clip as far as it can be filled in; refused where a part is missing that it needs. */
export function draftOf(state: EditorState, given: ToolInput, notes: string[]): Draft {
  const { end, ...clip }: Draft = { ...given }
  const medium = clip.mediaId ? mediumNamed(state, clip.mediaId) : undefined
  if (medium) clip.mediaId = medium.id
  if (medium?.isSubclip) {
    const from = clip.inPoint ?? 0
    clip.inPoint = timeInFile(medium, from)
    if (isNumber(clip.outPoint)) clip.outPoint = timeInFile(medium, clip.outPoint, from)
  }
  clip.type = typeFor(clip.type, medium, notes)
  const looks = world.editor.looks()
  if (clip.type === 'effect' && looks.length > 0) {
    const { id, name } = oneNamed(looks, clip.effectId ?? '', 'look')
    Object.assign(clip, { effectId: id, title: clip.title ?? name })
  }
  const inner = clip.compositionId ? compositionNamed(state, clip.compositionId) : undefined
  if (inner)
    Object.assign(clip, { type: 'precomp', compositionId: inner.id, title: clip.title ?? inner.name })
  if (!clip.type && isText(clip.text ?? clip.props?.text)) clip.type = 'text'
  if (clip.type === 'sticker' && clip.text) clip.emoji ??= clip.text
  // Without a place a film goes on behind the last picture, and covers none.
  clip.start ??= clip.type === 'video' ? rowEnd(state) : 0
  // Models round times: neither a black frame nor one over the last picture is meant.
  if (Math.abs(clip.start - rowEnd(state)) < CUT_TOLERANCE_S) clip.start = rowEnd(state)
  if (clip.duration === undefined && isNumber(end)) clip.duration = end - clip.start
  if (clip.duration === undefined || clip.duration === null) {
    clip.duration = usualLength(state, clip, { medium, inner })
    const room = roomInFilm(state, clip)
    if (clip.outPoint === undefined && room < clip.duration) {
      notes.push(endsWithFilm(room, clip.duration, 'clip.duration'))
      clip.duration = room
    }
  }
  clip.id ??= generateId(clip.type ?? 'clip')
  checkFields(clip)
  return clip
}
