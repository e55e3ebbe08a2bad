import { byId, withComma } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import { canvasOf, type EditorState, type TimelineClip } from '@/common/project'
import type { CaptionRequest } from '../../captions/request'

interface LookedAt {
  t: number
  clip?: string | null
  ok?: boolean
  /** By how much the picture would have to move. */
  shift_px?: { x?: number; y?: number } | null
  why?: string
}

type CaptionFixes = Pick<CaptionRequest, 'font_px' | 'outline_px' | 'fill_top_hex' | 'fill_bottom_hex'>

/** What was seen in the frames of a finished film. */
export interface ResultAnswer {
  ok?: boolean
  pictures?: LookedAt[]
  captions?: { checked?: boolean; ok?: boolean; faults?: string[]; fixes?: CaptionFixes | null } | null
}

const NOBODY = 'nobody is in the picture'

/** Where a run may still put something right: nobody else has touched it, and nothing moves it on its way. */
const isOurs = ({ runId, keyframes = {} }: TimelineClip) =>
  runId !== undefined && ['posX', 'posY', 'scale'].every((name) => !keyframes[name]?.length)

function reframing(clip: TimelineClip, x: number, y: number, canvas: { width: number; height: number }) {
  const { posX = 0, posY = 0, scale = 100 } = clip.props ?? {}
  // Moved by so much, the picture has to reach further.
  const growth = Math.max(1 + (2 * Math.abs(x)) / canvas.width, 1 + (2 * Math.abs(y)) / canvas.height)
  const props = {
    posX: Math.round(posX + x),
    posY: Math.round(posY + y),
    scale: Math.round(scale * growth),
  }
  return actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, props })
}

const captionProps = ({ font_px, outline_px, fill_top_hex, fill_bottom_hex }: CaptionFixes) => ({
  ...(font_px && { fontSize: Math.round(font_px) }),
  ...(outline_px !== undefined && { outlineWidth: Math.max(1, Math.round(outline_px)) }),
  ...(fill_top_hex && { fillGradientTop: fill_top_hex }),
  ...(fill_bottom_hex && { fillGradientBottom: fill_bottom_hex }),
})

export interface Corrections {
  actions: EditorAction[]
  /** What can't be put right by itself. */
  notes: string[]
  faults: number
}

export function correctionsOf(
  { pictures = [], captions }: ResultAnswer,
  state: EditorState,
  subtitleClips: readonly TimelineClip[],
): Corrections {
  const canvas = canvasOf(state)
  const clips = byId(state.tracks.flatMap((track) => track.clips))
  const actions: EditorAction[] = []
  const notes: string[] = []
  const corrected = new Set<string>()
  const wrong = pictures.filter(({ ok }) => !ok)
  for (const { t, clip: clipId, shift_px, why } of wrong) {
    const clip = clips.get(clipId ?? '')
    const [x, y] = [Number(shift_px?.x) || 0, Number(shift_px?.y) || 0]
    if (clip && isOurs(clip) && (x || y) && !corrected.has(clip.id)) {
      corrected.add(clip.id)
      actions.push(reframing(clip, x, y, canvas))
    } else {
      const seen = why === NOBODY ? 'im Bild ist niemand zu sehen' : 'das Gesicht ist angeschnitten'
      notes.push(`Bei ${withComma(Number(t) || 0, 1)} s: ${seen}.`)
    }
  }
  if (!captions?.checked || captions.ok) return { actions, notes, faults: wrong.length }
  const { faults = [], fixes } = captions
  const props = captionProps(fixes ?? {})
  const ours = Object.keys(props).length > 0 ? subtitleClips.filter(({ runId }) => runId !== undefined) : []
  if (ours.length > 0)
    actions.push(...ours.map(({ id }) => actionWith('UPDATE_CLIP_PROPS', { clipId: id, props })))
  else notes.push(`Untertitel: ${faults.join('; ')}.`)
  return { actions, notes, faults: wrong.length + faults.length }
}
