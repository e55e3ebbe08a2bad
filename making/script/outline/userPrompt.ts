import { spineFor, subjectLabelFor, videoTypeFor } from '../kinds'
import type { ScriptBrief, StyleBible } from '../records'
import { sceneCountMaxFor } from './counts'

const REFERENCE_LOOKS =
  'describe each one as the reference shows it — read its captions, WHAT WAS SAID and WHO APPEARS above (materials, colours, shapes, where it stands); invent only what the reference does not show, and describe that in detail:'

interface UserPromptOptions {
  /** The look is fixed and may not be refined. */
  locked?: boolean
  /** The user has set it for this video. */
  chosen?: boolean
  /** A reference film is described above. */
  fromReference?: boolean
}

const aligned = (name: string, value: string) => `  ${`${name}:`.padEnd(9)} ${value}`

const LOOK_DETAILS = ['medium', 'realism', 'lighting', 'lens', 'texture'] as const

function lookLines(style: StyleBible, { locked, chosen, fromReference }: UserPromptOptions): string[] {
  const opening = locked
    ? `The video has ONE look: the reference video's own, read off its frames. It is FIXED — copy it unchanged into style_bible. Every person, object and place you write, also ones the reference never showed, will be drawn in exactly this look, so ${fromReference ? REFERENCE_LOOKS : 'invent them freely and describe them in detail:'}`
    : 'The video has ONE look, decided here and used by every shot. Start from this and refine it — you may sharpen the wording, you may not replace it with a different look, and style_bible must come back filled in:'
  return [
    opening,
    ...(locked ? LOOK_DETAILS.flatMap((name) => (style[name] ? [aligned(name, style[name])] : [])) : []),
    aligned('look', style.look || '—'),
    aligned('palette', style.palette?.join(', ') || '—'),
    aligned('camera', style.camera || '—'),
    aligned('grade', style.grade || '—'),
    aligned('negative', style.negative || '—'),
    ...(locked || chosen ? [] : [ASKED_LOOK]),
  ]
}

/** People write "ein Anime über …" and leave the style as it is. */
const ASKED_LOOK =
  'Only where the request above says itself how the video is to look (drawn, animated, in black and white, in the style of somebody), that goes before this: then write THAT look into every field of style_bible, and into "negative" what would spoil it.'

/** The request for the plan of a video. */
export function outlineUserPrompt(
  brief: ScriptBrief,
  sceneCount: number,
  style: StyleBible | null,
  { locked = false, chosen = false, fromReference = false }: UserPromptOptions = {},
): string {
  const type = videoTypeFor(brief.videoTypeId)
  const episodeNo = Number(brief.episodeNo) || 1
  const spine = spineFor(type.id, { episodeNo })
  const most = sceneCountMaxFor(sceneCount, spine)
  const lines = [
    `Make a ${type.label.toUpperCase()} — ${type.direction}`,
    type.dialogue &&
      (episodeNo > 1
        ? `This is EPISODE ${episodeNo} — it continues the earlier episodes described above.`
        : 'This is the FIRST episode — it introduces the world and its people.'),
    `${subjectLabelFor(spine, brief.prompt)}: ${brief.prompt}`,
    ...(style
      ? lookLines(style, { locked, chosen, fromReference })
      : [brief.styleHint && `Visual style: ${brief.styleHint}.`]),
    fromReference && !(style && locked) && `For every person, object and place: ${REFERENCE_LOOKS}`,
    most > sceneCount
      ? `Produce ${sceneCount} to ${most} entries in scene_outline — one per part of the spine (${spine!.order.join(', ')}); ${spine!.mustCover!.join(', ')} each need a scene of their own.`
      : `Produce exactly ${sceneCount} entries in scene_outline.`,
    `Frame format: ${brief.ratioId}.`,
    brief.cuts === false
      ? 'The finished video plays as one unbroken take inside each place, so the beats within a place must flow into each other in continuous space and time. When the story moves to a new place at a scene change, the take starts fresh there.'
      : 'The finished video is cut, so scenes may jump in time and place.',
    'Return JSON only.',
  ]
  return lines.filter(Boolean).join('\n')
}
