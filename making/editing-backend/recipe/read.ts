import { captionTitle } from '@/common/captions'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import type { DuzRecipe, RecipeSource, RecipeText } from '@/common/recipe'
import { isCaption, overlayId, preservedFieldsOf } from './preserved'

const numberOr = (value: unknown, other: number) => (Number.isFinite(value) ? (value as number) : other)

function spanOf({ start_time, end_time }: { start_time?: number; end_time?: number }) {
  const start = numberOr(start_time, 0)
  return { start, duration: Math.max(0, numberOr(end_time, start) - start) }
}

function textClip(overlay: RecipeText, index: number): TimelineClip {
  const { content = '', props, style, group_id } = overlay
  const clip = { id: overlayId(overlay, index), type: 'text' as const, ...spanOf(overlay), keyframes: {} }
  if (!isCaption(overlay)) return { ...clip, props: { content, style: structuredClone(style ?? {}) } }
  return {
    ...clip,
    ...(typeof group_id === 'string' && { groupId: group_id }),
    title: captionTitle(content),
    props: structuredClone(props ?? { text: content }),
  }
}

/** A recipe as tracks of the editor, with what they don't show. */
export function recipeToEditorState({ recipe }: { recipe: DuzRecipe }) {
  if (!recipe || typeof recipe !== 'object') throw new Error('recipeToEditorState: recipe is required')
  const { source_files: sources = [], segments = [], text_overlays: texts = [], source } = recipe
  const mediumOf = ({ id, filename, duration, fps }: RecipeSource) => ({
    id: String(id),
    name: filename || String(id),
    type: 'video' as const,
    duration: numberOr(duration, 0),
    frameRate: fps || source?.fps || 30,
  })
  const media = sources.map(mediumOf)
  const cut = segments.map((segment): TimelineClip => {
    const { id = '', source_file: file, source_end_time: end, speed, effects, transition_out } = segment
    let medium = media.find((one) => one.id === String(file))
    if (!medium && file != null) media.push((medium = mediumOf({ id: file, duration: end })))
    return {
      id,
      type: 'video',
      mediaId: file == null ? undefined : String(file),
      ...spanOf(segment),
      inPoint: numberOr(segment.source_start_time, 0),
      outPoint: numberOr(end, medium?.duration ?? 0),
      originalDuration: medium?.duration ?? 0,
      speed: { rate: speed?.rate ?? 1 },
      effects: structuredClone(effects ?? []) as TimelineClip['effects'],
      transitionOut: structuredClone(transition_out ?? null) as TimelineClip['transitionOut'],
      keyframes: {},
    }
  })
  const clips = texts.map(textClip)
  const captions = clips.filter((_, index) => isCaption(texts[index]!))
  const track = (id: string, name: string, type: TimelineTrack['type'], own: TimelineClip[]) => ({
    id,
    name,
    type,
    clips: own,
  })
  return {
    media,
    tracks: [
      track('duz_t_video', 'DUZ Video', 'video', cut),
      ...(captions.length > 0 ? [track('duz_t_untertitel', 'Untertitel', 'text', captions)] : []),
      track(
        'duz_t_text',
        'DUZ Text',
        'text',
        clips.filter((clip) => !captions.includes(clip)),
      ),
      { ...track('duz_t_audio', 'Audio', 'audio', []), isMainAudioTrack: true },
    ],
    preservedFields: preservedFieldsOf(recipe),
  }
}
