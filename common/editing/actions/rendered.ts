import type { EditorState, TimelineClip } from '@/common/project'
import { pieceOf } from '../ops/cut'
import { findClip } from '../ops/find'
import { replaceClips } from '../ops/replace'
import { step } from '../reducer/definition'

interface Render {
  clipId: string
  /** The film of the clip alone, as long as the clip. */
  mediaId: string
  format: string
}

/** What lies between clips stays with the clip; everything inside of its picture and sound is in the film. */
const OUTER = [
  'title',
  'name',
  'groupId',
  'linkedClipId',
  'linkedVideoClipId',
  'labelColor',
  'transitionIn',
  'transitionOut',
  'transition',
  'crossfadeIn',
  'crossfadeOut',
  'blendMode',
  'markers',
  'locked',
  'parentClipId',
  'parentPieces',
  'trackMatteSource',
  'trackMatteType',
  'preserveTransparency',
  'disabled',
  'essentialSoundType',
] as const

/** How it is mixed with other pictures, and which sounds give way to which. */
const MIXED = ['blendMode', 'parentId', 'isSpeech', 'isDuckable', 'duckAmount', 'duckAttack', 'duckRelease']

const outerOf = (clip: TimelineClip): Partial<TimelineClip> =>
  Object.fromEntries(OUTER.filter((key) => key in clip).map((key) => [key, clip[key]]))

const withoutOuter = (clip: TimelineClip): TimelineClip => {
  const inner = { ...clip }
  for (const key of OUTER) delete inner[key]
  return inner
}

function renderedClip(clip: TimelineClip, { mediaId, format }: Render, state: EditorState): TimelineClip {
  const medium = state.media.find(({ id }) => id === mediaId)
  const { id, start, duration } = clip
  return {
    ...outerOf(clip),
    id,
    start,
    duration,
    type: medium?.type === 'audio' ? 'audio' : 'video',
    mediaId,
    url: medium?.url,
    path: medium?.path,
    thumbnail: medium?.thumbnail,
    inPoint: 0,
    sourceIn: 0,
    outPoint: duration,
    sourceOut: duration,
    originalDuration: duration,
    props: {
      isRendered: true,
      originalMediaId: clip.mediaId,
      renderFormat: format,
      ...Object.fromEntries(Object.entries(clip.props ?? {}).filter(([key]) => MIXED.includes(key))),
    },
    renderedFrom: clip,
  }
}

function replaceWithRender(state: EditorState, render: Render): EditorState {
  const clip = findClip(state.tracks, render.clipId)?.clip
  if (!clip || clip.renderedFrom) return state
  return replaceClips(state, (other) => (other === clip ? [renderedClip(clip, render, state)] : undefined))
}

/** The original where its film lies now; of a film that was cut, the same part. */
function originalOf(clip: TimelineClip): TimelineClip | null {
  const { renderedFrom: original, id, start, duration, inPoint = 0 } = clip
  if (!original) return null
  // Its film may have been drawn out; there is no more than the original.
  const length = Math.min(duration, original.duration)
  const from = Math.min(inPoint, original.duration - length)
  const isWhole = from < 1e-6 && original.duration - length < 1e-6
  const shown = isWhole ? original : pieceOf(original, from, from + length, id)
  return { ...withoutOuter(shown), ...outerOf(clip), id, start }
}

function restoreOriginal(state: EditorState, { clipId }: { clipId: string }): EditorState {
  const clip = findClip(state.tracks, clipId)?.clip
  const original = clip && originalOf(clip)
  if (!original) return state
  return replaceClips(state, (other) => (other === clip ? [original] : undefined))
}

export const renderedActions = {
  REPLACE_WITH_RENDER: step(replaceWithRender),
  RESTORE_RENDERED_CLIP: step(restoreOriginal),
}
